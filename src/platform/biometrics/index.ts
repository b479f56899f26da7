import { authenticateAsync, hasHardwareAsync, isEnrolledAsync } from 'expo-local-authentication';

import type { Biometrics } from './types';

export const biometrics: Biometrics = {
  hasHardware: hasHardwareAsync,
  isAvailable: async () => (await hasHardwareAsync()) && (await isEnrolledAsync()),
  authenticate: authenticateAsync,
};
