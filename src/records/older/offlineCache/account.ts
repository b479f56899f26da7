import { olderAuthToken, olderUserInfo } from '@/core/session/signedIn';
import { secureGet, secureRemove, secureSet } from '@/core/storage/secureStore';

import { note } from './notes';

/**
 * The sign-in of an older version, of which only the token is read. The rest is offered to features; none
 * calls it.
 */

export const saveUserInfo = (user: object): Promise<void> =>
  olderUserInfo.write(JSON.stringify(user)).catch(note('save user info'));

export async function getUserInfo(): Promise<Record<string, unknown> | null> {
  try {
    return JSON.parse((await olderUserInfo.readStrict()) || 'null') as Record<string, unknown> | null;
  } catch (error) {
    note('get user info')(error);
    return null;
  }
}

export const saveAuthToken = (token: string): Promise<void> => secureSet(olderAuthToken.key, token);
export const getAuthToken = (): Promise<string | null> => secureGet(olderAuthToken.key);

export async function clearAuth(): Promise<void> {
  await secureRemove(olderAuthToken.key);
  await olderUserInfo.remove().catch(note('clear auth'));
}
