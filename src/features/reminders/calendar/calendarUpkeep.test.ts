import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { calendarBook } from '@/platform/calendar/index.node';
import { addLocalCustomer } from '@/records/customers';
import { addLocalReminder, bringEventsInLine, getCalendarSyncMap, readReminders } from '@/records/reminders';

import { eventOf, syncStored } from '../appointments/editing/reminderWork';
import { reminderIn } from '../testing';
import { syncFollowUpEvent } from './followUpEvents';

const company = await companyForTests();
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const events = () =>
  [...calendarBook.events.values()]
    .map(({ title, startAt }) => `${title.split(' - ')[1]} ${startAt.getDate()}. ${startAt.getHours()}h`)
    .sort();
const dayOf = (days: number) => `${Number(todayKeyPlus(days).slice(8))}.`;

it('events follow what was moved, completed, settled and deleted elsewhere, and only for their account', async () => {
  await signInOnPhone(company, people.wangLei);
  const made: Record<string, string> = {};
  for (const name of ['R moved', 'R completed', 'R deleted', 'R open']) {
    const reminder = await addLocalReminder(reminderIn(3, { customer_name: name }));
    await syncStored(reminder);
    made[name] = reminder.id;
  }
  for (const name of ['C moved', 'C settled', 'C deleted', 'C open']) {
    const follow_up_date = todayKeyPlus(name === 'C settled' ? 0 : 3);
    const follow_up_time = name === 'C open' ? null : '14:00';
    const fields = { shop_sign_name: name, status: '有意向', follow_up_date, follow_up_time };
    const { id } = await addLocalCustomer(fields);
    const reminder = { ...reminderIn(0), id: '', created_at: '', customer_id: id, customer_name: name };
    await syncFollowUpEvent(
      eventOf({ ...reminder, appointment_date: follow_up_date, appointment_time: follow_up_time ?? '10:00' }),
    );
    made[name] = id;
  }
  const before = events();
  expect(before).toHaveLength(8);

  const other = company.as(people.wangLei);
  await other.put(`/api/v1/reminders/${made['R moved']}`, { reminder_time: `${todayKeyPlus(5)} 16:00` });
  await other.put(`/api/v1/reminders/${made['R completed']}`, { status: 'completed' });
  await other.delete(`/api/v1/reminders/${made['R deleted']}`);
  const moved = { followUpDate: todayKeyPlus(5), followUpTime: '16:00' };
  await other.put(`/api/v1/customers/${made['C moved']}`, moved);
  const call = { customer_id: made['C settled'], type: '电话拜访', visitDate: todayKey() };
  await other.post('/api/v1/customer-timeline', call);
  await other.delete(`/api/v1/customers/${made['C deleted']}`);

  resetMemoryCaches();
  company.faults.refuse('POST /api/v1/customer-timeline/batch');
  await bringEventsInLine();
  expect(events().filter((event) => event.startsWith('C'))).toHaveLength(4);
  company.faults.clear();

  await signInOnPhone(company, people.aksuOwner);
  await bringEventsInLine();
  expect(events()).toHaveLength(6);

  await signInOnPhone(company, people.wangLei);
  await bringEventsInLine();
  expect(events()).toEqual([
    `C moved ${dayOf(5)} 16h`,
    `C open ${dayOf(3)} 10h`,
    `R moved ${dayOf(5)} 16h`,
    `R open ${dayOf(3)} 10h`,
  ]);
  expect(Object.keys(await getCalendarSyncMap())).toEqual([made['C moved'], made['C open']]);
  const marked = (await readReminders()).filter(({ calendar_event_id }) => calendar_event_id);
  expect(marked.map(({ id }) => id).sort()).toEqual([made['R moved'], made['R open']].sort());
});
