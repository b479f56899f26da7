import {
  authenticateAsync,
  cancelAuthenticate,
  hasHardwareAsync,
  isEnrolledAsync,
} from 'expo-local-authentication';

import type { Biometrics } from './types';

export const biometrics: Biometrics = {
  hasHardware: hasHardwareAsync,
  isAvailable: async () => (await hasHardwareAsync()) && (await isEnrolledAsync()),
  async authenticate(prompt) {
    // A question that opened while its user was leaving the app is never shown, and has all later ones refused.
    await cancelAuthenticate();
    return authenticateAsync(prompt);
  },
};
