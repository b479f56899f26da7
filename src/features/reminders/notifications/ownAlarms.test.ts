import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { calendarBook } from '@/platform/calendar/index.node';
import { notifications } from '@/platform/notifications/index.node';
import { addLocalCustomer } from '@/records/customers';
import { deleteCustomer } from '@/records/removal';
import { addLocalReminder, type NewReminder, readReminders, updateLocalReminder } from '@/records/reminders';

import { addCalendarEvent } from '../calendar/calendarEvents';
import { rescheduleAllNotifications } from './reminderNotifications';

const company = await companyForTests();

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

const appointment = (customer_id: string, content: string): NewReminder => ({
  reminder_time: `${todayKeyPlus(2)} 15:00`,
  appointment_date: todayKeyPlus(2),
  appointment_time: '15:00',
  customer_id,
  content,
  status: 'pending',
  effective_status: 'active',
  calendar_sync_status: 'not_synced',
});
const ringing = async () => {
  await rescheduleAllNotifications();
  return (await notifications.scheduled()).map(({ body }) => body.split('\n')[0]).sort();
};

it("rings only for the user's own reminders, and not once their customer is deleted", async () => {
  await signInOnPhone(company, people.wangLei);
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  await addLocalReminder(appointment(id, '王磊的'));
  await signInOnPhone(company, people.kashgarOwner);
  await addLocalReminder(appointment(id, '老板的'));
  const contents = async () => (await readReminders()).map(({ content }) => content);
  expect(await contents()).toEqual(expect.arrayContaining(['王磊的', '老板的']));
  expect(await ringing()).toEqual(['老板的']);

  await signInOnPhone(company, people.admin);
  await deleteCustomer(id);
  await signInOnPhone(company, people.kashgarOwner);
  expect(await contents()).toContain('老板的');
  expect(await ringing()).toEqual([]);
});

it('offline, deleting a customer removes its reminders, notifications and calendar events', async () => {
  await setAppMode('offline');
  const [{ id }, { id: other }] = [
    await addLocalCustomer({ shop_sign_name: '昆仑酒店' }),
    await addLocalCustomer({ shop_sign_name: '天山宾馆' }),
  ];
  for (const customer of [id, other]) {
    const reminder = await addLocalReminder(appointment(customer, `去 ${customer === id ? '昆仑' : '天山'}`));
    const event = { customerId: customer, followUpDate: todayKeyPlus(2), followUpTime: '15:00' };
    const { eventId } = await addCalendarEvent({ ...event, shopSignName: customer, contactName: '' });
    await updateLocalReminder(reminder.id, { calendar_event_id: eventId });
  }
  expect(await ringing()).toEqual(['去 天山', '去 昆仑']);
  await deleteCustomer(id);
  expect((await readReminders()).map(({ customer_id }) => customer_id)).toEqual([other]);
  expect((await notifications.scheduled()).map(({ body }) => body.split('\n')[0])).toEqual(['去 天山']);
  expect([...calendarBook.events.values()].map(({ title }) => title)).toEqual([
    expect.stringContaining(other),
  ]);
});
