import { jsonEntry } from '@/core/storage/jsonEntry';
import { textEntry } from '@/core/storage/textEntry';

/** The signed-in user, as stored by both editions. For the network edition's tokens see `netToken`. */

/** The signed-in user's display record, which screens of both editions read. */
export interface CurrentUser {
  id: string | number;
  phone: string;
  display_name: string;
  real_name: string | null;
  role: string;
  avatar_url: string | null;
  team_id: string | number | null;
  group_id: string | number | null;
  team_name: string | null;
  group_name: string | null;
}

/** The stored record may lack fields or have others, added by the profile or by older versions. */
export type StoredUser = Partial<CurrentUser> & Record<string, unknown>;

export const currentUser = jsonEntry<StoredUser | null>('currentUser', {
  empty: () => null,
  accepts: (value) => typeof value === 'object',
  unreadableIsEmpty: true,
});

/** The text of the same entry, to tell a damaged record from a missing one. */
export const currentUserText = textEntry(currentUser.key);

/** The user's phone number. It stays after a sign-out, for the next sign-in. */
export const userPhone = textEntry('userPhone');
export const userRole = textEntry('userRole');
/** The user's name as written into records. Both sign-ins store it. */
export const userName = textEntry('offline_username');
/** Name for a user who hasn't entered one. */
export const localUserName = textEntry('local_user_name');

const signedInFlag = textEntry('isLoggedIn');

/** Whether somebody is signed in to the offline edition; the network sign-in never sets it. */
export const offlineSignIn = {
  key: signedInFlag.key,
  read: async (): Promise<boolean> => (await signedInFlag.read()) === 'true',
  readStrict: async (): Promise<boolean> => (await signedInFlag.readStrict()) === 'true',
  /** Reads a flag. "1" counts as set too, since older versions stored that. */
  readLoosely: async (): Promise<boolean> => ['true', '1'].includes(await signedInFlag.read()),
  set: (): Promise<void> => signedInFlag.write('true'),
  remove: signedInFlag.remove,
};

/** User data from older versions: the JSON text of a record, or a plain name. No longer written. */
export const userInfo = textEntry('userInfo');
export const olderUserInfo = textEntry('user_info');
export const olderAuthToken = textEntry('auth_token');
export const olderCachedPassword = textEntry('cached_password');

/** Parses the record in such a text; null if there is none. */
export function userIn(text: string): StoredUser | null {
  try {
    const user: unknown = JSON.parse(text);
    return typeof user === 'object' ? (user as StoredUser | null) : null;
  } catch {
    return null;
  }
}
