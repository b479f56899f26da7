import { inTurn } from '@/core/lib/async';
import { timeOf } from '@/core/lib/moments';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { secureGet, secureRemove, secureSet } from '@/core/storage/secureStore';
import { keyValue } from '@/platform/keyValue';

import { getAppMode } from './connectionMode';

const listeners = new Set<() => void>();

/** Hears each time that somebody has signed in to the network edition, or has come back to it. */
export function onNetworkEntered(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** To be told once the session and the edition are stored. */
export const tellNetworkEntered = (): void => [...listeners].forEach((listener) => listener());

/** The keys of a session's entries. All but the expiry are secrets. */
const NetSession = {
  accessToken: 'net_access_token',
  refreshToken: 'net_refresh_token',
  user: 'net_user_info',
  expiry: 'net_session_expires_at',
} as const;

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

let lastUser: NetUser | null = null;

/** Whose session has ended. Their telephone number, which stays on the phone, is not every backend's id of them. */
export const lastNetUser = (): NetUser | null => lastUser;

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
    // The user first: what still waits for the last one must find somebody else here before it can use this token.
    if (user) await secureSet(NetSession.user, JSON.stringify(user));
    await secureSet(NetSession.accessToken, accessToken);
    if (refreshToken) await secureSet(NetSession.refreshToken, refreshToken);
    return true;
  });
}

export const getNetToken = async (): Promise<string> => (await secureGet(NetSession.accessToken)) ?? '';
export const getNetRefreshToken = async (): Promise<string> =>
  (await secureGet(NetSession.refreshToken)) ?? '';
export const isNetLoggedIn = async (): Promise<boolean> => (await getNetToken()) !== '';

/** What every job that works with the backend asks before a run. */
export const isNetSessionActive = async (): Promise<boolean> =>
  (await getAppMode()) === 'network' && (await isNetLoggedIn());

export async function getNetUser(): Promise<NetUser | null> {
  try {
    return JSON.parse((await secureGet(NetSession.user)) ?? 'null') as NetUser | null;
  } catch {
    return null;
  }
}

export function saveNetUser(user: NetUser, hasEnded: () => boolean = () => false): Promise<void> {
  return inTurn(SESSION, async () => {
    if (!hasEnded()) await secureSet(NetSession.user, JSON.stringify(user));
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
  lastUser = (await getNetUser()) ?? lastUser;
  const { expiry, ...secrets } = NetSession;
  for (const key of Object.values(secrets)) await secureRemove(key);
  await keyValue.remove(expiry);
}

export function saveNetSessionExpiry(value: unknown, hasEnded: () => boolean = () => false): Promise<void> {
  return inTurn(SESSION, async () => {
    if (hasEnded()) return;
    const text = typeof value === 'string' ? value.trim() : '';
    if (text) await keyValue.set(NetSession.expiry, text);
    else await keyValue.remove(NetSession.expiry);
  });
}

/** Epoch milliseconds; 0 when the session has no known end. */
export async function getNetSessionExpiry(): Promise<number> {
  return timeOf(await keyValue.get(NetSession.expiry)) || 0;
}

export async function isNetSessionExpired(): Promise<boolean> {
  const expiry = await getNetSessionExpiry();
  return expiry > 0 && Date.now() > expiry;
}
