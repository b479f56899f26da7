import { expect, it, vi } from 'vitest';

import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import {
  clearAllOfflineData,
  createOfflineUser,
  getCurrentOfflineUser,
  getOfflineUserByUsername,
  getOfflineUsers,
  saveOfflineUsers,
  setCurrentOfflineUser,
  updateOfflineUserDisplayName,
} from './offlineUsers';

const user = (id: string, name = '') => ({ id, username: '13800000001', display_name: name });

it('finds users by phone number, the first one if several share it', async () => {
  await Promise.all([createOfflineUser(user('1')), createOfflineUser(user('2', '李娜'))]);
  await updateOfflineUserDisplayName('13800000001', '王磊');
  await updateOfflineUserDisplayName('13800000009', '无人');
  expect(await getOfflineUsers()).toEqual([user('1', '王磊'), user('2', '李娜')]);
  expect(await getOfflineUserByUsername('13800000001')).toEqual(user('1', '王磊'));
});

it('treats a corrupt user list as empty and changes nothing when storage fails', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  storedEntries.set('offline_users', '[{');
  expect(await getOfflineUsers()).toEqual([]);
  expect(log).toHaveBeenLastCalledWith('获取离线用户失败:', expect.anything());
  await createOfflineUser(user('1'));
  expect(await getOfflineUsers()).toHaveLength(1);

  keyValueFaults.fail = () => true;
  await expect(createOfflineUser(user('2'))).rejects.toThrow();
  await expect(saveOfflineUsers([])).rejects.toThrow();
  expect(log).toHaveBeenLastCalledWith('保存离线用户失败:', expect.anything());
  keyValueFaults.fail = null;
  expect(await getOfflineUsers()).toHaveLength(1);
  log.mockRestore();
});

it('clears the current user, and all offline data without touching other entries', async () => {
  await setCurrentOfflineUser(user('1'));
  expect(await getCurrentOfflineUser()).toEqual(user('1'));
  await setCurrentOfflineUser();
  expect(storedEntries.has('offline_current_user')).toBe(false);

  await createOfflineUser(user('1'));
  storedEntries.set('userPhone', '13800000001');
  await clearAllOfflineData();
  expect([...storedEntries.keys()]).toEqual(['userPhone']);
});
