import { secureGet, secureRemove, secureSet } from '@/core/storage/secureStore';
import { keyValue } from '@/platform/keyValue';

import { note } from './notes';

/** The sign-in of an older version. */
const USER_KEY = 'user_info';
const TOKEN_KEY = 'auth_token';

export const saveUserInfo = (user: object): Promise<void> =>
  keyValue.set(USER_KEY, JSON.stringify(user)).catch(note('save user info'));

export async function getUserInfo(): Promise<Record<string, unknown> | null> {
  try {
    return JSON.parse((await keyValue.get(USER_KEY)) || 'null') as Record<string, unknown> | null;
  } catch (error) {
    note('get user info')(error);
    return null;
  }
}

export const saveAuthToken = (token: string): Promise<void> => secureSet(TOKEN_KEY, token);
export const getAuthToken = (): Promise<string | null> => secureGet(TOKEN_KEY);

export async function clearAuth(): Promise<void> {
  await secureRemove(TOKEN_KEY);
  await keyValue.remove(USER_KEY).catch(note('clear auth'));
}
