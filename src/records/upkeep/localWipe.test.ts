import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { documentFolder, listFolder, writeText } from '@/platform/fileSystem/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { notifications } from '@/platform/notifications/index.node';
import { sqliteFaults, sqliteFile } from '@/platform/sqlite/index.node';
import { addLocalCustomer, getLocalCustomers } from '@/records/customers';
import { addLocalVisit, getAllLocalVisits } from '@/records/customers/visits';
import { getDB, initDatabase } from '@/records/older/legacyDatabase';

import { clearAllLocalData, wipeLocalData } from './localWipe';

const count = (file: string, table: string) => {
  const row = sqliteFile(file).prepare(`SELECT count(*) AS n FROM ${table}`).get();
  return (row as { n: number }).n;
};
const tomorrow = () => new Date(Date.now() + 86_400_000);

it('empties what is named, with its files and notifications, and nothing that waits for the backend', async () => {
  await setAppMode('offline');
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  await addLocalVisit(id, { visitType: '电话拜访' });
  for (const key of ['customer_bills_1', 'outcall_followups_cache', 'pending_lead_ops']) {
    storedEntries.set(key, '[]');
  }
  storedEntries.set('pending_customer_ops', JSON.stringify([{ steps: [{ data: 'file_waiting.jpg' }] }]));
  const files = `${documentFolder}customer_files/`;
  await writeText(`${files}file_waiting.jpg`, '');
  await writeText(`${files}file_old.jpg`, '');
  for (const name of [`renewal_${id}`, 'reminder_1']) {
    await notifications.schedule({ id: name, title: '', body: '', data: {}, at: tomorrow() });
  }

  await wipeLocalData('customers', 'customerFiles', 'visits', 'customerVisits', 'leads');
  expect(await getLocalCustomers()).toEqual([]);
  expect(await getAllLocalVisits()).toEqual([]);
  expect([...storedEntries.keys()].sort()).toEqual([
    'app_mode',
    'local_customers',
    'pending_customer_ops',
    'pending_lead_ops',
    'pii_key_copies',
  ]);
  expect(await listFolder(files)).toEqual(['file_waiting.jpg']);
  expect((await notifications.scheduled()).map((one) => one.id)).toEqual(['reminder_1']);
});

it('takes a missing table for an empty one, but reports rows that stay', async () => {
  await wipeLocalData('legacyRecords');
  await initDatabase();
  await initDatabase();
  const database = await getDB();
  await expect(database.run('INSERT INTO server_config (id) VALUES (2)')).rejects.toThrow();
  expect(count('offline_crm.db', 'server_config')).toBe(1);
  await database.run(
    "INSERT INTO follow_up_reminders (id, customer_id, reminder_time, created_by) VALUES ('1', '1', '', '')",
  );
  sqliteFaults.fail = (sql) => sql.includes('DELETE FROM follow_up_reminders');
  await expect(wipeLocalData('legacyRecords')).rejects.toThrow();
  expect(count('offline_crm.db', 'follow_up_reminders')).toBe(1);
  sqliteFaults.fail = null;
  await wipeLocalData('legacyRecords');
  expect(count('offline_crm.db', 'follow_up_reminders')).toBe(0);
});

it.each([
  ['offline', 0],
  ['network', 1],
] as const)('clears the data of the %s edition', async (edition, costsLeft) => {
  await setAppMode(edition);
  const costs = sqliteFile('fuel-cost.db');
  costs.exec("CREATE TABLE fuel_records (id TEXT); INSERT INTO fuel_records VALUES ('1')");
  storedEntries.set('local_visits_1', '[]');
  expect(await clearAllLocalData()).toEqual({ customers: 0, visits: 0, fuelRecords: 0, drivers: 0 });
  expect(count('fuel-cost.db', 'fuel_records')).toBe(costsLeft);
  expect(storedEntries.has('local_visits_1')).toBe(false);
});
