import { clearNotificationsForLogout } from '@/core/guards/signOut';
import { getAppMode, olderOfflineFlag } from '@/core/session/connectionMode';
import { currentUser, offlineSignIn, userInfo, userName, userPhone, userRole } from '@/core/session/signedIn';
import { removeEntries } from '@/core/storage/textEntry';
import { getOfflineUsers } from '@/records/older/offlineUsers';

import { isSuperAdmin } from './superAdmin';

/** The user of the offline edition. There are no passwords: phone number and name are the account. */
export interface AuthUser {
  phone: string;
  /** The same as `display_name`. */
  username: string;
  display_name: string;
  role: string;
}

export const FIRST_NAME_MISSING = '首次登录必须设置用户名';

const ADMIN_NAME = '管理员';
/** Used when no name was entered. */
const NO_NAME = '离线用户';

const isName = (text: string | null | undefined, phone: string): text is string =>
  Boolean(text) && text !== NO_NAME && text !== phone;

/** Returns the name stored for a phone number; empty when there is none. */
async function nameFor(phone: string): Promise<string> {
  const stored = await userName.readStrict();
  if (isName(stored, phone)) return stored;
  const known = (await getOfflineUsers()).find(
    (user) => user?.username === phone && user.display_name && user.display_name !== phone,
  );
  return known?.display_name ?? (isSuperAdmin(phone) ? ADMIN_NAME : '');
}

/** Makes this the user of the phone, and cancels notifications for an account of the network edition. */
async function begin(phone: string, name: string): Promise<AuthUser> {
  await clearNotificationsForLogout();
  return store(phone, name);
}

async function store(phone: string, name: string): Promise<AuthUser> {
  const role = isSuperAdmin(phone) ? 'super_admin' : 'user';
  await userName.write(name);
  await userRole.write(role);
  return { phone, username: name, display_name: name, role };
}

/**
 * Restores the user of the last run, and removes a sign-in without a name. While the network edition is active,
 * the stored entries belong to its user and aren't changed.
 */
export async function restoreOfflineUser(): Promise<AuthUser | null> {
  if ((await getAppMode()) !== 'offline') return null;
  const phone = await userPhone.readStrict();
  if (!(await offlineSignIn.readStrict()) || !phone) return null;
  const name = await nameFor(phone);
  if (name) return store(phone, name);
  await removeEntries(offlineSignIn, userPhone);
  return null;
}

/** Removes the previous user's details. A wipe leaves them, and screens would show them for the next user. */
async function forgetOtherThan(phone: string): Promise<void> {
  const owner = (await currentUser.readStrict())?.phone;
  if (owner && owner !== phone) await removeEntries(currentUser, userInfo);
}

/** Returns null when no name is stored for the phone number. */
export async function signInOffline(phone: string): Promise<AuthUser | null> {
  const name = await nameFor(phone);
  if (!name) {
    await removeEntries(offlineSignIn, userPhone);
    return null;
  }
  await forgetOtherThan(phone);
  const user = await begin(phone, name);
  await userPhone.write(phone);
  await olderOfflineFlag.write('true');
  await offlineSignIn.set();
  return user;
}

/**
 * Signs in a user who switches from the network edition and is known on this phone. Throws when there is no
 * name.
 */
export async function enterOffline(): Promise<AuthUser> {
  const phone = await userPhone.readStrict();
  const stored = (await userName.readStrict()).trim();
  const name = isSuperAdmin(phone) ? ADMIN_NAME : isName(stored, phone) ? stored : '';
  if (!name) {
    await offlineSignIn.remove();
    throw new Error(FIRST_NAME_MISSING);
  }
  const user = await begin(phone, name);
  await offlineSignIn.set();
  return user;
}
