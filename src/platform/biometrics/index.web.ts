import { registerDevice } from '../web/device.web';
import { askOnPage } from '../web/pageDialog.web';
import type { Biometrics } from './types';

const sensor = { hardware: true, enrolled: true };
const prompts: string[] = [];
let answer: 'pass' | 'cancel' | 'fail' | null = null;

/** A dialog with a button stands in for the sensor unless the answer has been set. */
export const biometrics: Biometrics = {
  hasHardware: async () => sensor.hardware,
  isAvailable: async () => sensor.hardware && sensor.enrolled,
  async authenticate({ promptMessage, cancelLabel = '取消' }) {
    if (!sensor.hardware || !sensor.enrolled) return { success: false, error: 'not_enrolled' };
    prompts.push(promptMessage);
    const given = answer ?? ((await touchSensor(promptMessage, cancelLabel)) ? 'pass' : 'cancel');
    if (given === 'pass') return { success: true };
    return { success: false, error: given === 'cancel' ? 'user_cancel' : 'authentication_failed' };
  },
};

const touchSensor = (promptMessage: string, cancel: string) =>
  askOnPage({ content: new Text(promptMessage), confirm: '按下指纹', cancel });

registerDevice('biometrics', {
  prompts,
  set: (changes: Partial<typeof sensor>) => void Object.assign(sensor, changes),
  answer: (given: typeof answer) => void (answer = given),
});
