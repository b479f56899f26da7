import { inTurn } from '@/core/lib/async';
import { timeOf } from '@/core/lib/moments';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { secureGet, secureRemove, secureSet } from '@/core/storage/secureStore';
import { keyValue } from '@/platform/keyValue';

import { getAppMode } from './connectionMode';

const ACCESS_KEY = 'net_access_token';
const REFRESH_KEY = 'net_refresh_token';
const USER_KEY = 'net_user_info';
const EXPIRY_KEY = 'net_session_expires_at';
/** Changes of the session run one after the other under this name. */
export const SESSION = 'net session';

/** The signed-in user of the network edition, as kept on the phone. */
export interface NetUser {
  id: string | number;
  phone: string;
  nickname: string;
  role: string;
  realName: string | null;
  can_export?: boolean;
  can_delete?: boolean;
  view_scope?: string;
  team_id?: string | number | null;
  group_id?: string | number | null;
  team_name?: string | null;
  group_name?: string | null;
}

let sessionsEnded = 0;

/**
 * Taken before something is asked of the backend: the answer tells later whether the session of that moment has
 * ended since. What was loaded for an ended session is not stored.
 */
export function sessionMark(): () => boolean {
  const mine = sessionsEnded;
  return () => mine !== sessionsEnded;
}

/**
 * Without refresh token or user the stored ones stay. With `hasEnded` (see `sessionMark`) nothing is stored when
 * that session is over; answers whether it was stored.
 */
export function saveNetSession(
  accessToken: string,
  refreshToken?: string | null,
  user?: NetUser | null,
  hasEnded: () => boolean = () => false,
): Promise<boolean> {
  return inTurn(SESSION, async () => {
    if (hasEnded()) return false;
    await secureSet(ACCESS_KEY, accessToken);
    if (refreshToken) await secureSet(REFRESH_KEY, refreshToken);
    if (user) await secureSet(USER_KEY, JSON.stringify(user));
    return true;
  });
}

export const getNetToken = async (): Promise<string> => (await secureGet(ACCESS_KEY)) ?? '';
export const getNetRefreshToken = async (): Promise<string> => (await secureGet(REFRESH_KEY)) ?? '';
export const isNetLoggedIn = async (): Promise<boolean> => (await getNetToken()) !== '';

/** What every job that works with the backend asks before a run. */
export const isNetSessionActive = async (): Promise<boolean> =>
  (await getAppMode()) === 'network' && (await isNetLoggedIn());

export async function getNetUser(): Promise<NetUser | null> {
  try {
    return JSON.parse((await secureGet(USER_KEY)) ?? 'null') as NetUser | null;
  } catch {
    return null;
  }
}

export function saveNetUser(user: NetUser, hasEnded: () => boolean = () => false): Promise<void> {
  return inTurn(SESSION, async () => {
    if (!hasEnded()) await secureSet(USER_KEY, JSON.stringify(user));
  });
}

/** Ends the session: its four entries and everything the backend answered for it. */
export function clearNetSession(): Promise<void> {
  sessionsEnded++;
  resetMemoryCaches();
  return inTurn(SESSION, removeEntries);
}

/** What may be left without an access token. Who signs in at this moment keeps their session. */
export function clearSessionRemains(): Promise<void> {
  return inTurn(SESSION, async () => {
    if (!(await isNetLoggedIn())) await removeEntries();
  });
}

async function removeEntries(): Promise<void> {
  for (const key of [ACCESS_KEY, REFRESH_KEY, USER_KEY]) await secureRemove(key);
  await keyValue.remove(EXPIRY_KEY);
}

export function saveNetSessionExpiry(value: unknown, hasEnded: () => boolean = () => false): Promise<void> {
  return inTurn(SESSION, async () => {
    if (hasEnded()) return;
    const text = typeof value === 'string' ? value.trim() : '';
    if (text) await keyValue.set(EXPIRY_KEY, text);
    else await keyValue.remove(EXPIRY_KEY);
  });
}

/** Epoch milliseconds; 0 when the session has no known end. */
export async function getNetSessionExpiry(): Promise<number> {
  return timeOf(await keyValue.get(EXPIRY_KEY)) || 0;
}

export async function isNetSessionExpired(): Promise<boolean> {
  const expiry = await getNetSessionExpiry();
  return expiry > 0 && Date.now() > expiry;
}
