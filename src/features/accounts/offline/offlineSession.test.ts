import { beforeEach, expect, it } from 'vitest';

import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { createOfflineUser } from '@/records/older/offlineUsers';

import { enterOffline, restoreOfflineUser, signInOffline } from './offlineSession';
import { hasRealName, resolveRealName, setRealNameForPhone } from './realNames';

const PHONE = '13800000001';
const store = (entries: Record<string, string>) =>
  Object.entries(entries).forEach(([key, value]) => storedEntries.set(key, value));
const keys = () => [...storedEntries.keys()].sort();
const user = (name: string) => ({ phone: PHONE, username: name, display_name: name, role: 'user' });

beforeEach(() => store({ app_mode: 'offline' }));

it('signs in under the name last used, or if that is a placeholder, the one known for the number', async () => {
  await createOfflineUser({ id: '1', username: PHONE, display_name: '王磊' });
  store({ offline_username: '离线用户' });
  expect(await signInOffline(PHONE)).toEqual(user('王磊'));
  expect(Object.fromEntries(storedEntries)).toMatchObject({
    isLoggedIn: 'true',
    userPhone: PHONE,
    userRole: 'user',
    offline_username: '王磊',
    isOfflineMode: 'true',
  });
  expect(await restoreOfflineUser()).toEqual(user('王磊'));
  store({ offline_username: '王小磊' });
  expect(await signInOffline(PHONE)).toEqual(user('王小磊'));
});

it.each([
  [PHONE, true],
  ['13800000002', false],
])('keeps the stored user record of %s only if that number signs in', async (phone, isKept) => {
  store({ offline_username: '王磊', currentUser: JSON.stringify({ phone, real_name: '王磊' }) });
  await signInOffline(PHONE);
  expect(storedEntries.has('currentUser')).toBe(isKept);
});

it('refuses to restore or sign in a user without a name', async () => {
  store({ isLoggedIn: 'true', userPhone: PHONE, offline_username: PHONE });
  expect(await restoreOfflineUser()).toBeNull();
  expect(keys()).toEqual(['app_mode', 'offline_username']);
  expect(await signInOffline(PHONE)).toBeNull();
  expect(keys()).toEqual(['app_mode', 'offline_username']);
});

it('restores no user from an incomplete sign-in or in the network edition', async () => {
  store({ isLoggedIn: 'true', offline_username: '王磊' });
  expect(await restoreOfflineUser()).toBeNull();
  expect(storedEntries.get('isLoggedIn')).toBe('true');
  store({ userPhone: PHONE, userRole: 'admin', app_mode: 'network' });
  expect(await restoreOfflineUser()).toBeNull();
  expect(storedEntries.get('userRole')).toBe('admin');
});

it('enters the offline edition with the stored name, and fails without one', async () => {
  store({ userPhone: PHONE, offline_username: ' 王磊 ' });
  expect(await enterOffline()).toEqual(user('王磊'));
  // A phone without a number belongs to nobody, not to the super administrator.
  storedEntries.delete('userPhone');
  storedEntries.delete('offline_username');
  await expect(enterOffline()).rejects.toThrow('首次登录必须设置用户名');
  expect(storedEntries.has('isLoggedIn')).toBe(false);
});

it('remembers one real name for each phone number', async () => {
  expect(await hasRealName('constructor')).toBe(false);
  store({ offline_username: ' 王磊 ', offline_realname_map: 'unreadable' });
  expect(await hasRealName(PHONE)).toBe(true);
  store({ offline_username: '李娜' });
  expect(await resolveRealName(PHONE)).toBe('王磊');
  await setRealNameForPhone('13800000002', '管理员');
  expect(await hasRealName('13800000002')).toBe(false);
  store({ offline_username: '超级管理员' });
  expect(await hasRealName('13800000003')).toBe(false);
  store({ offline_username: '李娜', userPhone: '13900000006' });
  expect(await hasRealName('13800000004')).toBe(false);
  keyValueFaults.fail = () => true;
  await setRealNameForPhone(PHONE, '赵云');
  keyValueFaults.fail = null;
  expect(await resolveRealName(PHONE)).toBe('王磊');
});
