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
    // A prompt that opened while the user was leaving the app is never shown, and makes all later ones fail.
    await cancelAuthenticate();
    return authenticateAsync(prompt);
  },
};
