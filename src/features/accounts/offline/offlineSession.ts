import { getAppMode } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';
import { getOfflineUsers } from '@/records/older/offlineUsers';

import { isSuperAdmin } from './superAdmin';

/** Who works in the offline edition. There is no password: the phone number and the name recorded for it are the account. */
export interface AuthUser {
  phone: string;
  /** The same as `display_name`. */
  username: string;
  display_name: string;
  role: string;
}

export const FIRST_NAME_MISSING = '首次登录必须设置用户名';

const ADMIN_NAME = '管理员';
/** Stands where nobody has given a name. */
const NO_NAME = '离线用户';

const isName = (text: string | null | undefined, phone: string): text is string =>
  Boolean(text) && text !== NO_NAME && text !== phone;

/** The name recorded for a phone number; empty when there is none. */
async function nameFor(phone: string): Promise<string> {
  const stored = await keyValue.get('offline_username');
  if (isName(stored, phone)) return stored;
  const known = (await getOfflineUsers()).find(
    (user) => user?.username === phone && user.display_name && user.display_name !== phone,
  );
  return known?.display_name ?? (isSuperAdmin(phone) ? ADMIN_NAME : '');
}

async function store(phone: string, name: string): Promise<AuthUser> {
  const role = isSuperAdmin(phone) ? 'super_admin' : 'user';
  await keyValue.set('offline_username', name);
  await keyValue.set('userRole', role);
  return { phone, username: name, display_name: name, role };
}

/**
 * The sign-in that the last run of the app left; one without a name is dropped. While the network edition is active,
 * the entries are those of its user and stay as they are.
 */
export async function restoreOfflineUser(): Promise<AuthUser | null> {
  if ((await getAppMode()) !== 'offline') return null;
  const phone = await keyValue.get('userPhone');
  if ((await keyValue.get('isLoggedIn')) !== 'true' || !phone) return null;
  const name = await nameFor(phone);
  if (name) return store(phone, name);
  await keyValue.removeMany(['isLoggedIn', 'userPhone']);
  return null;
}

/** Null when no name is recorded for the phone number. */
export async function signInOffline(phone: string): Promise<AuthUser | null> {
  const name = await nameFor(phone);
  if (!name) {
    await keyValue.removeMany(['isLoggedIn', 'userPhone']);
    return null;
  }
  const user = await store(phone, name);
  await keyValue.set('userPhone', phone);
  await keyValue.set('isOfflineMode', 'true');
  await keyValue.set('isLoggedIn', 'true');
  return user;
}

/** For who changes from the network edition and is known on this phone; fails without a name. */
export async function enterOffline(): Promise<AuthUser> {
  const phone = (await keyValue.get('userPhone')) ?? '';
  const stored = (await keyValue.get('offline_username'))?.trim();
  const name = isSuperAdmin(phone) ? ADMIN_NAME : isName(stored, phone) ? stored : '';
  if (!name) {
    await keyValue.remove('isLoggedIn');
    throw new Error(FIRST_NAME_MISSING);
  }
  const user = await store(phone, name);
  await keyValue.set('isLoggedIn', 'true');
  return user;
}
