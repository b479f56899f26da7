import { keyValue } from '@/platform/keyValue';

/** A switch of the user's own, kept on the phone: on until it is switched off. */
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
