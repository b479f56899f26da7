import { onNewPhone } from '../node/newPhone';
import type { BiometricPrompt, Biometrics } from './types';

const newSensor = () => ({
  hardware: true,
  enrolled: true,
  /** Result of the check; a promise for one that comes late, or never. */
  passes: true as boolean | Promise<boolean>,
  prompts: [] as BiometricPrompt[],
});

export const sensor = newSensor();
onNewPhone(() => void Object.assign(sensor, newSensor()));

export const biometrics: Biometrics = {
  hasHardware: async () => sensor.hardware,
  isAvailable: async () => sensor.hardware && sensor.enrolled,
  async authenticate(prompt) {
    sensor.prompts.push(prompt);
    return (await sensor.passes) ? { success: true } : { success: false, error: 'user_cancel' };
  },
};
