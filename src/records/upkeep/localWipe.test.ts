import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { storedEntries } from '@/platform/keyValue/index.node';
import { calendar, calendarBook } from '@/platform/calendar/index.node';
import { notifications } from '@/platform/notifications/index.node';
import { sqliteFaults, sqliteFile } from '@/platform/sqlite/index.node';
import {
  addLocalCustomer,
  getLocalCustomers,
  keepInterrupted,
  readInterrupted,
  readLocalCustomersRaw,
  saveDraftCustomer,
} from '@/records/customers';
import { addLocalVisit, getAllLocalVisits } from '@/records/customers/visits';
import { getDB, initDatabase } from '@/records/older/legacyDatabase';
import { addLocalReminder, alarmId, markCalendarSynced, readReminders } from '@/records/reminders';

import { clearAllLocalData, wipeLocalData } from './localWipe';

const count = (file: string, table: string) => {
  const row = sqliteFile(file).prepare(`SELECT count(*) AS n FROM ${table}`).get();
  return (row as { n: number }).n;
};
const tomorrow = () => new Date(Date.now() + 86_400_000);

it('wipes the chosen data and its notifications, but nothing pending for the backend', async () => {
  await setAppMode('offline');
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  await addLocalVisit(id, { visitType: '电话拜访' });
  storedEntries.set('customer_bills_1', '[]').set('pending_lead_ops', '[]');
  storedEntries.set('pending_customer_ops', '[]');
  for (const name of [`renewal_${id}`, 'reminder_1']) {
    await notifications.schedule({ id: name, title: '', body: '', data: {}, at: tomorrow() });
  }

  await wipeLocalData('customers', 'customerFiles', 'visits', 'customerVisits', 'leads');
  expect(await getLocalCustomers()).toEqual([]);
  expect(await getAllLocalVisits()).toEqual([]);
  expect([...storedEntries.keys()].sort()).toEqual([
    'app_mode',
    'listed_customers',
    'local_customers',
    'outcall_customers_cache',
    'outcall_followups_cache',
    'pending_customer_ops',
    'pending_lead_ops',
    'pii_key_copies',
    'unplaced_customers',
  ]);
  expect((await notifications.scheduled()).map((one) => one.id)).toEqual(['reminder_1']);
});

it('wipes drafts and interrupted forms of the user and the offline edition only', async () => {
  const users = ['', '13900000005', '13900000006'];
  const enter = async (phone: string) => {
    await setAppMode(phone ? 'network' : 'offline');
    storedEntries.set('userPhone', phone);
  };
  for (const phone of users) {
    await enter(phone);
    await saveDraftCustomer({ shop_sign_name: phone });
    await keepInterrupted(['new'], {}, []);
  }
  await enter('13900000005');
  await wipeLocalData('customers');
  const left = [];
  for (const phone of users) {
    await enter(phone);
    left.push([(await readLocalCustomersRaw()).length, (await readInterrupted(['new'])) ? 1 : 0]);
  }
  expect(left).toEqual([
    [0, 0],
    [0, 0],
    [1, 1],
  ]);
});

it("deletes only events made by the app from the phone's calendar", async () => {
  const write = () => calendar.createEvent('1', {} as never);
  const [own, offline, older, followUp, ring] = [
    await write(),
    await write(),
    await write(),
    await write(),
    await write(),
  ];
  await setAppMode('offline');
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  await addLocalCustomer({ shop_sign_name: '旧记录', calendar_event_id: older });
  await markCalendarSynced(id, offline);
  await markCalendarSynced('of the backend', followUp);
  const reminder = await addLocalReminder({
    reminder_time: '2099-01-01 10:00',
    appointment_date: '2099-01-01',
    appointment_time: '10:00',
    content: '回访',
    status: 'pending',
    effective_status: 'active',
    calendar_sync_status: 'synced',
    calendar_event_id: ring,
  });
  expect(reminder.calendar_event_id).toBe(ring);
  await wipeLocalData('customers');
  expect([...calendarBook.events.keys()]).toEqual([own, followUp, ring]);
  await wipeLocalData('reminders');
  expect([...calendarBook.events.keys()]).toEqual([own, followUp]);
  await wipeLocalData('calendarEvents');
  expect([...calendarBook.events.keys()]).toEqual([own]);
});

it('cancels reminders of wiped customers and keeps all others', async () => {
  await setAppMode('offline');
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  const remind = (customer_id?: string) =>
    addLocalReminder({
      reminder_time: '2099-01-01 10:00',
      appointment_date: '2099-01-01',
      appointment_time: '10:00',
      content: '回访',
      customer_id,
      status: 'pending',
      effective_status: 'active',
      calendar_sync_status: 'not_synced',
    });
  const [own, other] = [await remind(), await remind(id)];
  for (const reminder of [own, other]) {
    const alarm = { id: alarmId(reminder.id), title: '', body: '', data: {}, at: tomorrow() };
    await notifications.schedule(alarm);
  }
  await wipeLocalData('customers');
  expect(await readReminders()).toMatchObject([{ id: own.id }]);
  expect((await notifications.scheduled()).map((one) => one.id)).toContain(alarmId(own.id));
  expect((await notifications.scheduled()).map((one) => one.id)).not.toContain(alarmId(other.id));
});

it("ignores a missing table, but fails when rows can't be deleted", async () => {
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
