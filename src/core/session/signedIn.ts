import { jsonEntry } from '@/core/storage/jsonEntry';
import { textEntry } from '@/core/storage/textEntry';

/**
 * Who is signed in, as the sign-ins of both editions leave it on the phone. The network edition's tokens and rights
 * are in `netToken`.
 */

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

/** As it is read: the profile adds fields, and older versions wrote others. */
export type StoredUser = Partial<CurrentUser> & Record<string, unknown>;

export const currentUser = jsonEntry<StoredUser | null>('currentUser', {
  empty: () => null,
  accepts: (value) => typeof value === 'object',
  unreadableIsEmpty: true,
});

/** The same as it stands, for whoever tells a damaged record from none. */
export const currentUserText = textEntry(currentUser.key);

/** Stays after a sign-out, for the next sign-in. */
export const userPhone = textEntry('userPhone');
export const userRole = textEntry('userRole');
/** The name that records are signed with; both sign-ins write it. */
export const userName = textEntry('offline_username');
/** The name of a user who never gave one. */
export const localUserName = textEntry('local_user_name');

const signedInFlag = textEntry('isLoggedIn');

/** Whether somebody is signed in to the offline edition; the network sign-in never sets it. */
export const offlineSignIn = {
  key: signedInFlag.key,
  read: async (): Promise<boolean> => (await signedInFlag.read()) === 'true',
  readStrict: async (): Promise<boolean> => (await signedInFlag.readStrict()) === 'true',
  /** Also by the "1" of older versions. */
  readLoosely: async (): Promise<boolean> => ['true', '1'].includes(await signedInFlag.read()),
  set: (): Promise<void> => signedInFlag.write('true'),
  remove: signedInFlag.remove,
};

/** What older versions kept of their user: the JSON text of a record, or a plain name. Nothing writes them now. */
export const userInfo = textEntry('userInfo');
export const olderUserInfo = textEntry('user_info');
export const olderAuthToken = textEntry('auth_token');
export const olderCachedPassword = textEntry('cached_password');

/** The record in such a text; null when it holds none. */
export function userIn(text: string): StoredUser | null {
  try {
    const user: unknown = JSON.parse(text);
    return typeof user === 'object' ? (user as StoredUser | null) : null;
  } catch {
    return null;
  }
}
