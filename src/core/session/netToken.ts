import { inTurn } from '@/core/lib/async';
import { timeOf } from '@/core/lib/moments';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { secureGet, secureRemove, secureSet } from '@/core/storage/secureStore';
import { keyValue } from '@/platform/keyValue';

import { getAppMode } from './connectionMode';

const listeners = new Set<() => void>();

/** Calls the listener whenever a user has signed in to the network edition or returned to it. */
export function onNetworkEntered(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Notifies the listeners. Call this once the session and the edition are stored. */
export const tellNetworkEntered = (): void => [...listeners].forEach((listener) => listener());

/** The keys of a session's entries. All but the expiry are secrets. */
const NetSession = {
  accessToken: 'net_access_token',
  refreshToken: 'net_refresh_token',
  user: 'net_user_info',
  expiry: 'net_session_expires_at',
} as const;

/** Name for `inTurn`, so that changes of the session run one after another. */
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

/**
 * Returns the user who was signed in last, for when the session has ended or Android's secure store fails for a
 * moment. Their phone number, which stays stored, may not identify them: some backends use other ids.
 */
export const lastKnownUser = (): NetUser | null => lastUser;

let sessionsEnded = 0;

/**
 * Returns a function that tells whether the session has ended since. Call it before a request: what was loaded
 * for an ended session must not be stored.
 */
export function createSessionEndCheck(): () => boolean {
  const mine = sessionsEnded;
  return () => mine !== sessionsEnded;
}

/**
 * Stores a session and returns whether it did. Without a refresh token or user, the stored ones stay. Stores
 * nothing if `hasEnded` tells that the session is over.
 */
export function saveNetSession(
  accessToken: string,
  refreshToken?: string | null,
  user?: NetUser | null,
  hasEnded: () => boolean = () => false,
): Promise<boolean> {
  return inTurn(SESSION, async () => {
    if (hasEnded()) return false;
    // The user first: pending saves of the previous user must never be sent with the new token.
    if (user) {
      lastUser = user;
      await secureSet(NetSession.user, JSON.stringify(user));
    }
    await secureSet(NetSession.accessToken, accessToken);
    if (refreshToken) await secureSet(NetSession.refreshToken, refreshToken);
    return true;
  });
}

export const getNetToken = async (): Promise<string> => (await secureGet(NetSession.accessToken)) ?? '';
export const getNetRefreshToken = async (): Promise<string> =>
  (await secureGet(NetSession.refreshToken)) ?? '';
export const isNetLoggedIn = async (): Promise<boolean> => (await getNetToken()) !== '';

/** Returns whether a user is signed in and the network edition active. Background jobs check this first. */
export const isNetSessionActive = async (): Promise<boolean> =>
  (await getAppMode()) === 'network' && (await isNetLoggedIn());

export async function getNetUser(): Promise<NetUser | null> {
  try {
    const user = JSON.parse((await secureGet(NetSession.user)) ?? 'null') as NetUser | null;
    lastUser = user ?? lastUser;
    return user;
  } catch {
    return null;
  }
}

export function saveNetUser(user: NetUser, hasEnded: () => boolean = () => false): Promise<void> {
  return inTurn(SESSION, async () => {
    if (!hasEnded()) await secureSet(NetSession.user, JSON.stringify(user));
  });
}

/** Ends the session: removes its four entries and all cached answers of the backend. */
export function clearNetSession(): Promise<void> {
  sessionsEnded++;
  resetMemoryCaches();
  return inTurn(SESSION, removeEntries);
}

/** Removes the remains of a session without access token. A session that begins at the same moment is kept. */
export function clearSessionRemains(): Promise<void> {
  return inTurn(SESSION, async () => {
    if (!(await isNetLoggedIn())) await removeEntries();
  });
}

async function removeEntries(): Promise<void> {
  await getNetUser();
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

/** Returns epoch milliseconds; 0 when the session has no known end. */
export async function getNetSessionExpiry(): Promise<number> {
  return timeOf(await keyValue.get(NetSession.expiry)) || 0;
}

export async function isNetSessionExpired(): Promise<boolean> {
  const expiry = await getNetSessionExpiry();
  return expiry > 0 && Date.now() > expiry;
}
