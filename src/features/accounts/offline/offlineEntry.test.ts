import { expect, it } from 'vitest';

import { getNetUser, saveNetUser } from '@/core/session/netToken';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { sqliteFile } from '@/platform/sqlite/index.node';
import { getLocalPhotoRecordsOnly } from '@/records/photos';

import { saveRealName, suggestedRealName } from '../network/realNameStep';
import { clearForNewPhoneNumber, failureText, openNetworkEdition } from './offlineEntry';

const company = await companyForTests();
const PHONE = '13900000002';

it('returns to the network edition as its signed-in user, not as the offline one', async () => {
  storedEntries.set('offline_username', '张三');
  storedEntries.set('userRole', 'user');
  expect(await openNetworkEdition()).toBe('/network-login');
  await signInOnPhone(company, PHONE);
  await saveNetUser({ ...(await getNetUser())!, nickname: '小林' });
  expect(await openNetworkEdition()).toBe('/network-login');
  storedEntries.set('agreed_network', 'true');
  expect(await openNetworkEdition()).toBe('/network');
  expect(Object.fromEntries(storedEntries)).toMatchObject({
    offline_username: '林晓燕',
    userRole: 'admin',
    userPhone: PHONE,
    isOfflineMode: 'false',
    app_mode: 'network',
  });
});

it('changing the phone number erases all offline data, or fails', async () => {
  const left = ['app_mode', 'agreed_offline', 'pending_customer_ops'];
  const gone = ['isLoggedIn', 'userPhone', 'currentUser', 'offline_username', 'offline_realname_map'];
  for (const key of [...left, ...gone, 'local_messages', 'local_bills']) storedEntries.set(key, '[]');
  storedEntries.set('photo_records', JSON.stringify([{ id: 'offline' }, { id: 'waiting', userId: PHONE }]));
  sqliteFile('app.db').exec("CREATE TABLE reminders (id TEXT); INSERT INTO reminders VALUES ('1')");
  const leads = sqliteFile('local_outcall.db');
  leads.exec("CREATE TABLE outcall_customers (id TEXT); INSERT INTO outcall_customers VALUES ('1')");

  keyValueFaults.fail = (_, key) => key === 'userPhone';
  await clearForNewPhoneNumber().then(
    () => expect.unreachable(),
    () => undefined,
  );
  keyValueFaults.fail = null;
  await clearForNewPhoneNumber();
  expect(leads.prepare('SELECT * FROM outcall_customers').all()).toEqual([]);
  const emptied = [
    'listed_customers',
    'local_appointments',
    'local_customers',
    'outcall_customers_cache',
    'outcall_followups_cache',
    'unplaced_customers',
  ];
  const kept = [...left, ...emptied, 'photo_records', 'pii_key_copies'];
  expect([...storedEntries.keys()].sort()).toEqual(kept.sort());
  expect(await getLocalPhotoRecordsOnly()).toMatchObject([{ id: 'waiting' }]);
  expect(sqliteFile('app.db').prepare('SELECT * FROM reminders').all()).toEqual([]);
});

it.each([
  ['network request failed', '网络连接失败，请检查网络后重试'],
  ['timeout', '请求超时，请检查网络后重试'],
  ['磁盘已满', '登录失败：磁盘已满'],
  ['', '登录失败，请重试'],
])('explains the failure "%s"', (message, text) => expect(failureText(new Error(message))).toBe(text));

it('stores the real name for the current user once it is entered', async () => {
  await signInOnPhone(company, '13900000011');
  storedEntries.set('currentUser', '{"id":"1","display_name":"13900000011"}');
  expect(await suggestedRealName()).toBe('');
  await expect(saveRealName('一'.repeat(33))).rejects.toThrow('请填写真实姓名');
  await saveRealName('周杰');
  expect(await getNetUser()).toMatchObject({ realName: '周杰', phone: '13900000011' });
  expect(storedEntries.get('offline_username')).toBe('周杰');
  expect(JSON.parse(storedEntries.get('currentUser')!)).toMatchObject({ id: '1', real_name: '周杰' });
});
