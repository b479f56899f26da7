import { keyValue } from '@/platform/keyValue';

/** Creates a setting of the user, stored on the phone and on by default. */
export const userSwitch = (key: string) => ({
  async get(): Promise<boolean> {
    try {
      return Boolean(JSON.parse((await keyValue.get(key)) || 'true'));
    } catch {
      return true;
    }
  },
  /** Fails when it could not be stored. */
  set: (isOn: boolean): Promise<void> => keyValue.set(key, JSON.stringify(isOn)),
});
