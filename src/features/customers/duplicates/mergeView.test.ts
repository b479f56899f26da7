import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { todayKeyPlus, toLocalDateKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { syncFollowUpEvent } from '@/features/reminders';
import { syncReminderEvent } from '@/features/reminders/appointments/editing/reminderWork';
import { reminderIn } from '@/features/reminders/testing';
import { calendarBook } from '@/platform/calendar/index.node';
import { notifications } from '@/platform/notifications/index.node';
import { addLocalCustomer, getLocalCustomer } from '@/records/customers';
import { addLocalReminder, readReminders, updateCalendarEvents } from '@/records/reminders';

import { mergePair } from './mergeView';

const company = await companyForTests();
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

it.each(['offline', 'network'])(
  '%s: reminders and calendar events of the merged customer move to the kept one',
  async (edition) => {
    if (edition === 'network') await signInOnPhone(company, people.wangLei);
    else await setAppMode('offline');
    const plan = { follow_up_date: todayKeyPlus(2), follow_up_time: '15:00', status: '有意向' };
    const primary = await addLocalCustomer({ shop_sign_name: '昆仑酒店', status: '有意向' });
    const secondary = await addLocalCustomer({ shop_sign_name: '昆仑宾馆', ...plan });
    const about = { customer_id: secondary.id, customer_name: '昆仑宾馆' };
    await syncReminderEvent(await addLocalReminder(reminderIn(3, { ...about, content: '去签合同' })));
    await syncFollowUpEvent({
      customerId: secondary.id,
      shopSignName: '昆仑宾馆',
      contactName: '',
      followUpDate: plan.follow_up_date,
      followUpTime: plan.follow_up_time,
    });
    const before = [...calendarBook.events].map(([id, { startAt }]) => [id, startAt]);

    expect(await mergePair({ primary, secondary })).toBeNull();
    await eventually(async () => {
      const alarms = (await notifications.scheduled()).map(({ title, body }) => `${title} ${body}`);
      expect(alarms.filter((text) => text.includes('去签合同'))).toEqual([
        expect.stringContaining('昆仑酒店'),
      ]);
    });
    await updateCalendarEvents(); // as at the next start
    expect([...calendarBook.events].map(([id, { startAt }]) => [id, startAt])).toEqual(before);
    for (const { title, notes } of calendarBook.events.values()) {
      expect(title).toBe('【Kelvane】拜访 - 昆仑酒店');
      expect(notes).not.toContain('昆仑宾馆');
    }
    expect(await getLocalCustomer(primary.id)).toMatchObject(plan);
    const agreed = (await readReminders()).filter(({ content }) => content === '去签合同');
    expect(agreed).toMatchObject([{ customer_id: primary.id, customer_name: '昆仑酒店' }]);
  },
);

it('the kept customer keeps its own follow-up and calendar event', async () => {
  await setAppMode('offline');
  const add = async (shop_sign_name: string, days: number) => {
    const plan = { follow_up_date: todayKeyPlus(days), follow_up_time: '15:00' };
    const customer = await addLocalCustomer({ shop_sign_name, status: '有意向', ...plan });
    await syncFollowUpEvent({
      customerId: customer.id,
      shopSignName: shop_sign_name,
      contactName: '',
      followUpDate: plan.follow_up_date,
      followUpTime: plan.follow_up_time,
    });
    return customer;
  };
  const pair = { primary: await add('昆仑酒店', 3), secondary: await add('昆仑宾馆', 2) };
  expect(await mergePair(pair)).toBeNull();
  expect(
    [...calendarBook.events.values()].map(({ title, startAt }) => [title, toLocalDateKey(startAt)]),
  ).toEqual([['【Kelvane】拜访 - 昆仑酒店', todayKeyPlus(3)]]);
});
