import { it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import type { Lead, LeadFollowupRow } from '@/records/base/leadTypes';
import { getFuelRecords, saveFuelRecords, updateFuelRecord } from '@/records/driving';
import type { FuelRecord } from '@/records/driving/fuelTypes';
import {
  deleteLocalOutcallCustomers,
  getLocalOutcallCustomers,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from '@/records/leads';
import { getAllOutcallFollowups, saveOutcallFollowups } from '@/records/leads/leadFollowups';
import { flushPendingLeadOps } from '@/records/leads/pendingQueue';
import {
  getReminders,
  type Reminder,
  saveReminders,
  updateLocalReminder,
} from '@/records/reminders/reminders';

import { type Figure, median, printFigures, timed } from './figures';
import { day, many } from './phoneCustomers';

/** Leads, reminders and trips of a salesperson who has bought lists of numbers. */
const lead = (index: number): Lead => ({
  id: `outcall_1767225600000_${index}`,
  name: `线索门头 ${index}`,
  customer_name: `线索门头 ${index}`,
  phone: `139${String(index).padStart(8, '0')}`,
  address: `新疆喀什地区喀什市解放北路 ${index} 号`,
  contact_person: '买买提·艾力',
  region: '喀什市',
  customer_status: ['待跟进', '有意向', '无意向'][index % 3],
  entry_status: '未入市',
  electricity_usage: '3-5万度电',
  usage_raw_kwh: 40_000,
  follow_up_tag: '["重点跟进","已报价"]',
  last_note: '用电量大，年底合同到期，需要再次联系并报价。',
  created_by: '王磊',
  created_at: day(index),
  updated_at: day(index),
});

const followup = (index: number): LeadFollowupRow => ({
  id: `f${index}`,
  customer_id: lead(Math.floor(index / 2)).id,
  contact_type: '电话',
  contact_time: day(index),
  content: '已介绍分时电价，客户要求下周给出报价单。',
  created_at: day(index),
});

const reminder = (index: number): Reminder => ({
  id: `reminder_${index}`,
  reminder_time: day(index),
  appointment_date: day(index).slice(0, 10),
  appointment_time: '09:30',
  customer_name: '客户门头',
  content: '带合同',
  status: 'pending',
  effective_status: 'active',
  calendar_sync_status: 'not_synced',
  created_at: day(index),
});

const trip = (index: number): FuelRecord => ({
  id: `record_${index}`,
  record_date: day(index).slice(0, 10),
  driver_id: 'default',
  vehicle_type: 'fuel',
  mileage: index % 300,
  fuel_cost: 60,
  created_at: day(index),
  change_history: [{ timestamp: day(index), action: 'create', user: '王磊', changes: '创建记录' }],
});

const company = await companyForTests({ seed: true });

async function onPhone(count: number): Promise<Figure[]> {
  await setAppMode('offline');
  const limit = (ms: number) => (count === 5000 ? ms : undefined);
  const leads = many(count, lead);
  const { id } = leads[count / 2]!;
  const going = leads.slice(0, 500).map((one) => one.id);
  return [
    {
      what: 'all leads replaced',
      ms: await timed(() => saveLocalOutcallCustomers(leads)),
      limit: limit(2000),
    },
    { what: 'lead list', ms: await timed(() => getLocalOutcallCustomers()), limit: limit(300) },
    {
      what: 'one lead changed',
      ms: await timed(() => updateLocalOutcallCustomer(id, { phone: '1' })),
      limit: limit(50),
    },
    {
      what: 'two follow-ups a lead replaced',
      ms: await timed(() => saveOutcallFollowups(many(count * 2, followup))),
    },
    { what: 'follow-ups read', ms: await timed(getAllOutcallFollowups) },
    {
      what: '500 leads deleted with their follow-ups',
      ms: await timed(() => deleteLocalOutcallCustomers(going), 1),
      limit: limit(2000),
    },
    { what: 'all reminders replaced', ms: await timed(() => saveReminders(many(count, reminder))) },
    { what: 'reminder list', ms: await timed(getReminders) },
    {
      what: 'one reminder changed',
      ms: await timed(() => updateLocalReminder('reminder_1', { note: '改期' })),
    },
    { what: 'all trips replaced', ms: await timed(() => saveFuelRecords(many(count, trip))) },
    { what: 'trip list', ms: await timed(() => getFuelRecords()) },
    { what: 'one trip changed', ms: await timed(() => updateFuelRecord('record_1', { mileage: 1 })) },
  ];
}

async function inNetwork(count: number): Promise<Figure[]> {
  company.db.run('DELETE FROM leads');
  await setAppMode('network');
  await signInOnPhone(company, '13900000005');
  const limit = (ms: number) => (count === 5000 ? ms : undefined);
  const waiting = count / 10;

  await company.offline();
  const queue = () => saveLocalOutcallCustomers(many(waiting, lead));
  const queued = median(await timed(queue, 1));
  const changed = await timed(() => updateLocalOutcallCustomer('one', { phone: '1' }));
  await company.online();
  const replayed = median(await timed(flushPendingLeadOps, 1));

  for (let index = waiting; index < count; index++) {
    const fields = { shopSignName: `线索 ${index}`, contactPhone: '139', address: '解放北路' };
    const at = { created_at: index, updated_at: index };
    company.db.insert('leads', { id: `lead-${index}`, owner_id: '13900000005', fields, ...at });
  }
  return [
    { what: `${waiting} leads queued without network`, ms: queued, limit: limit(1000) },
    { what: 'one more change queued', ms: changed, limit: limit(300) },
    { what: 'all of them sent', ms: replayed, note: `${(replayed / waiting).toFixed(1)} ms each` },
    {
      what: 'lead list, read from the backend',
      ms: await timed(() => getLocalOutcallCustomers(), 3, resetMemoryCaches),
    },
    { what: 'lead list, read again', ms: await timed(() => getLocalOutcallCustomers()), limit: limit(50) },
  ];
}

it('leads, reminders and trips', async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  for (const count of [1250, 2500, 5000, 10_000]) {
    printFigures(`${count} leads, reminders and trips on the phone`, await onPhone(count));
    printFigures(`${count} leads on the backend`, await inNetwork(count));
  }
});
