import { keyValue } from '@/platform/keyValue';

/** Set when the backend demands a new password of the signed-in user. */
export const FORCE_CHANGE_PASSWORD_KEY = 'force_change_password';

export const isForceChangePassword = (): Promise<boolean> =>
  keyValue.get(FORCE_CHANGE_PASSWORD_KEY).then(
    (value) => value === '1',
    () => false,
  );

export const setForceChangePassword = (force: boolean): Promise<void> =>
  (force ? keyValue.set(FORCE_CHANGE_PASSWORD_KEY, '1') : keyValue.remove(FORCE_CHANGE_PASSWORD_KEY)).catch(
    () => undefined,
  );
