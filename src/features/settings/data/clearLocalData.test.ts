import { beforeEach, expect, it } from 'vitest';

import { getAppMode, setAppMode } from '@/core/session/connectionMode';
import { documentFolder, listFolder, writeText } from '@/platform/fileSystem/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { notifications } from '@/platform/notifications/index.node';
import { sqliteFaults } from '@/platform/sqlite/index.node';
import { addLocalCustomer, addLocalVisit, getAllLocalVisits, getLocalCustomers } from '@/records/customers';
import { DEFAULT_FUEL_SETTINGS, getFuelSettings, updateFuelSettings } from '@/records/driving';
import { getDB, initDatabase } from '@/records/older/legacyDatabase';

import { clearLocalData } from './clearLocalData';

const FILES = `${documentFolder}customer_files/`;
const names = async () => (await getLocalCustomers()).map((customer) => customer.shop_sign_name);

beforeEach(async () => {
  await setAppMode('offline');
  await initDatabase();
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  await addLocalVisit(id, { visitType: '电话拜访' });
  for (const key of ['device_id', 'userPhone', 'isLoggedIn', 'pending_lead_ops'])
    storedEntries.set(key, '[]');
});

it('clears all data, even in memory, except files and a few entries', async () => {
  await updateFuelSettings({ fuel_price: 99 });
  await writeText(`${FILES}file_old.jpg`, '');
  await notifications.schedule({
    id: 'any',
    title: '',
    body: '',
    data: {},
    at: new Date(Date.now() + 60_000),
  });

  await clearLocalData();
  expect([...storedEntries.keys()].sort()).toEqual(['device_id', 'pii_key_copies', 'userPhone']);
  expect(await notifications.scheduled()).toEqual([]);
  expect(await listFolder(FILES)).toEqual(['file_old.jpg']);
  expect(await (await getDB()).all('SELECT * FROM server_config')).toEqual([]);

  await setAppMode('offline');
  await addLocalCustomer({ shop_sign_name: '天山宾馆' });
  expect(await names()).toEqual(['天山宾馆']);
  expect(await getAllLocalVisits()).toEqual([]);
  expect((await getFuelSettings()).fuel_price).toBe(DEFAULT_FUEL_SETTINGS.fuel_price);
});

it("fails when a table can't be cleared, and can be retried", async () => {
  sqliteFaults.fail = (sql) => sql.includes('DELETE FROM users');
  await expect(clearLocalData()).rejects.toThrow();
  expect([await getAppMode(), storedEntries.has('isLoggedIn')]).toEqual(['offline', true]);
  sqliteFaults.fail = null;
  await clearLocalData();
  expect(storedEntries.has('local_customers')).toBe(false);
});
