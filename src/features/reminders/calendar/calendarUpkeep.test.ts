import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { calendar, calendarBook } from '@/platform/calendar/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { addLocalCustomer, updateLocalCustomer } from '@/records/customers';
import {
  addLocalReminder,
  getCalendarSyncMap,
  readReminders,
  updateCalendarEvents,
  updateLocalReminder,
} from '@/records/reminders';

import { eventOf, syncReminderEvent } from '../appointments/editing/reminderWork';
import { reminderIn } from '../testing';
import { syncFollowUpEvent } from './followUpEvents';

const company = await companyForTests();
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const events = () =>
  [...calendarBook.events.values()]
    .map(({ title, startAt }) => `${title.split(' - ')[1]} ${startAt.getDate()}. ${startAt.getHours()}h`)
    .sort();
const dayOf = (days: number) => `${Number(todayKeyPlus(days).slice(8))}.`;

it('updates calendar events after changes made elsewhere, but only for their own account', async () => {
  await signInOnPhone(company, people.wangLei);
  const made: Record<string, string> = {};
  for (const name of ['R moved', 'R completed', 'R deleted', 'R open']) {
    const reminder = await addLocalReminder(reminderIn(3, { customer_name: name }));
    await syncReminderEvent(reminder);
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
  await updateCalendarEvents();
  expect(events().filter((event) => event.startsWith('C'))).toHaveLength(4);
  company.faults.clear();

  await signInOnPhone(company, people.aksuOwner);
  await updateCalendarEvents();
  expect(events()).toHaveLength(6);

  await signInOnPhone(company, people.wangLei);
  await updateCalendarEvents();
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

const momentIn = (days: number, time = '10:00') => ({
  reminder_time: `${todayKeyPlus(days)} ${time}`,
  appointment_date: todayKeyPlus(days),
  appointment_time: time,
});

it.each(['offline', 'network'])(
  '%s edition: an event moved by the user stays there until its appointment changes',
  async (edition) => {
    if (edition === 'network') await signInOnPhone(company, people.wangLei);
    else await setAppMode('offline');
    const reminder = await addLocalReminder(reminderIn(3, { customer_name: 'R' }));
    await syncReminderEvent(reminder);
    const follow_up_date = todayKeyPlus(3);
    const { id } = await addLocalCustomer({ shop_sign_name: 'C', status: '有意向', follow_up_date });
    await syncFollowUpEvent(eventOf({ ...reminder, customer_id: id, customer_name: 'C' }));
    // The previous version didn't store the times of the events.
    storedEntries.delete('calendar_event_moments_v1');
    const drag = async (days: number) => {
      for (const event of calendarBook.events.keys())
        await calendar.moveEvent(event, new Date(`${todayKeyPlus(days)}T11:00:00`));
      await updateCalendarEvents();
    };
    await drag(4);
    await drag(5);
    expect(events()).toEqual([`C ${dayOf(5)} 11h`, `R ${dayOf(5)} 11h`]);

    await updateLocalReminder(reminder.id, momentIn(6));
    await updateLocalCustomer(id, { follow_up_date: todayKeyPlus(6) });
    await updateCalendarEvents();
    expect(events()).toEqual([`C ${dayOf(6)} 10h`, `R ${dayOf(6)} 10h`]);
  },
);

it("an outdated answer doesn't move the event of a rescheduled appointment", async () => {
  await signInOnPhone(company, people.wangLei);
  const reminder = await addLocalReminder(reminderIn(3, { customer_name: 'R' }));
  await syncReminderEvent(reminder);
  const { body } = await company.as(people.wangLei).get('/api/v1/reminders');
  const release = company.faults.hold('GET /api/v1/reminders');
  company.faults.answer('GET /api/v1/reminders', 200, body);
  const upkeep = updateCalendarEvents();
  await updateLocalReminder(reminder.id, momentIn(5));
  const [event] = calendarBook.events.keys();
  await syncReminderEvent({ ...reminder, ...momentIn(5), calendar_event_id: event });
  release();
  await upkeep;
  expect(events()).toEqual([`R ${dayOf(5)} 10h`]);
});
