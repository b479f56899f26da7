import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { userPhone } from '@/core/session/signedIn';
import { addLocalOutcallCustomer, getLocalAppointments, saveCachedCustomers } from '@/records/leads';
import { type Reminder, saveReminders } from '@/records/reminders';

import {
  type AgendaFilter,
  bookAppointment,
  completeTypedDate,
  filterAgenda,
  loadPickerLeads,
  loadReminderItems,
  offeredLeads,
} from './agenda';

const lead = (id: string, name: string) => ({ id, name, customer_name: name, phone: '' });

it('lists reminders among the appointments, and the scope "本人" hides those of colleagues', async () => {
  await setAppMode('offline');
  await userPhone.write('138');
  const reminder = (id: string, fields: Partial<Reminder>): Reminder => ({
    ...{ id, customer_name: id, reminder_time: '', content: '', created_at: '' },
    ...{ appointment_date: '2099-03-05', appointment_time: '09:00', calendar_sync_status: 'not_synced' },
    ...{ status: 'pending', effective_status: 'active', ...fields },
  });
  await saveReminders([
    reminder('完成', { effective_status: 'completed', created_by: '138' }),
    reminder('别人', { appointment_date: '2099-03-06', created_by: '139' }),
    reminder('无日', { appointment_date: '' }),
  ]);
  await bookAppointment(lead('a', '线索'), '2099-03-05', '10:00', '');
  const items = [...(await getLocalAppointments()), ...(await loadReminderItems()).items];
  const names = (filter: Partial<AgendaFilter>) =>
    filterAgenda(items, { day: '', status: 'all', scope: 'all', ...filter }).map((item) => item.customerName);
  expect(names({})).toEqual(['完成', '线索', '别人']);
  expect(names({ scope: 'self' })).toEqual(['完成', '线索']);
  expect(names({ day: '2099-03-05', status: 'pending' })).toEqual(['线索']);
});

it('the lead picker offers at most 80 leads, stored ones before cached copies', async () => {
  await setAppMode('offline');
  await addLocalOutcallCustomer(lead('0', '新名'));
  await saveCachedCustomers(Array.from({ length: 200 }, (_, at) => lead(String(at), `第${at}家`)));
  const leads = await loadPickerLeads();
  expect(offeredLeads(leads, '')).toHaveLength(80);
  expect(leads.slice(0, 2)).toMatchObject([{ name: '新名' }, { name: '第1家' }]);
  expect(offeredLeads(leads, ' 150')).toMatchObject([{ id: '150' }]);
});

it.each([
  ['2026-12-31', [undefined, '1', '4'], '2027-1-4'],
  ['2026-12-31', ['2026', '1', '4'], '2026-1-4'],
  ['2026-12-31', [undefined, '', '4'], '2026--4'],
  ['2027-06-10', [undefined, '06', '3'], '2027-06-3'],
])('replacing the date %s with the typed parts %j gives %s', (start, typed, day) => {
  expect(completeTypedDate(start, typed).join('-')).toBe(day);
});
