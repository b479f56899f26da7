import { people } from '~server/company/seed/people';
import { afterEach, describe, expect, it, vi } from 'vitest';

import { clearNotificationsForLogout } from '@/core/guards/signOut';
import { delay } from '@/core/lib/async';
import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { claimCameraOpening } from '@/core/start/cameraAutoOpen';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import { deliverNotification, notificationTray, tapNotification } from '@/platform/notifications/index.node';
import { askedPermissions, permissionStates } from '@/platform/permissions/index.node';
import { saveLocalCustomers } from '@/records/customers';
import { addLocalReminder, saveReminders, silence, updateLocalReminder } from '@/records/reminders';

import { getLocalMessages } from '../messages/messageStore';
import { reminderIn, scheduledIds, watchToasts } from '../testing';
import { handleReminderNotifications, routeMessageTaps } from './arrivals';
import { Broadcasts } from './broadcasts';
import { rescheduleAllExpiryNotifications } from './expiryNotifications';
import {
  cancelAllAppointmentReminders,
  scheduleAppointmentReminder,
  scheduleClockInReminder,
} from './notificationHelpers';
import { setAdvanceMinutes, setNotificationEnabled } from './notificationService';
import {
  bootstrapReminderNotifications,
  cancelReminderNotification,
  rescheduleAllNotifications,
  scheduleReminderNotification,
} from './reminderNotifications';
import { Taps } from './taps';

const company = await companyForTests();
const toasts = watchToasts();
afterEach(() => void vi.useRealTimers());
const setClock = (now: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
const scheduled = () => [...notificationTray.scheduled.values()];

describe('the alarms of reminders', () => {
  it('ring at the set lead time, and only for open reminders in the future', async () => {
    setClock('2026-03-05T10:00:00');
    await setAppMode('offline');
    await setAdvanceMinutes(1440);
    const { id } = await addLocalReminder(reminderIn(2));
    await addLocalReminder(reminderIn(1));
    await addLocalReminder(reminderIn(2, { effective_status: 'completed' }));
    await addLocalReminder(reminderIn(2, { appointment_date: '2026-04-31' }));
    await scheduleReminderNotification({ ...reminderIn(3), id: 'deleted', created_at: '' });
    const clockIn = await scheduleClockInReminder('09:00');

    expect(await bootstrapReminderNotifications()).toBe(1);
    expect(scheduled()).toMatchObject([
      { id: clockIn },
      {
        id: `reminder_${id}`,
        title: '预约提醒: 客户',
        body: '送合同\n时间: 2026-03-07 10:00',
        at: new Date('2026-03-06T10:00:00'),
      },
    ]);
    await setNotificationEnabled(false);
    expect(await rescheduleAllNotifications()).toBe(0);
    expect(scheduledIds()).toEqual([clockIn]);
  });

  it("never exceed the phone's limit: the next ones are set first, the rest at a later start", async () => {
    setClock('2026-03-05T08:00:00');
    await setAppMode('offline');
    const made = (days: number) => ({ ...reminderIn(days), id: String(days), created_at: '' });
    // Stored in reverse order, the latest first.
    await saveReminders(Array.from({ length: 600 }, (_, index) => made(600 - index)));
    const days = () =>
      scheduledIds()
        .map((id) => Number(id.slice('reminder_'.length)))
        .sort((a, b) => a - b);
    const window = (first: number) => Array.from({ length: 400 }, (_, index) => first + index);
    expect(await bootstrapReminderNotifications()).toBe(400);
    expect(days()).toEqual(window(1));
    expect(await scheduleReminderNotification(made(0))).toBe('reminder_0');
    expect(await scheduleReminderNotification(made(601))).toBe('reminder_601');
    expect(days()).toEqual(window(0));
    vi.setSystemTime(new Date('2026-03-15T12:00:00'));
    await bootstrapReminderNotifications();
    expect(days()).toEqual(window(11));
  });

  it('whose time has passed unseen are shown once, if the appointment is still ahead', async () => {
    setClock('2026-03-04T12:00:00');
    await setAppMode('offline');
    await setAdvanceMinutes(1440);
    await addLocalReminder(reminderIn(1, { appointment_time: '15:00', content: '下午' }));
    await addLocalReminder(reminderIn(1, { appointment_time: '12:30', content: '中午' }));
    const { id } = await addLocalReminder(reminderIn(9, { content: '提前' }));
    await bootstrapReminderNotifications();
    setClock('2026-03-05T14:00:00');
    await updateLocalReminder(id, { appointment_date: '2026-03-06' });
    for (const _start of [1, 2]) {
      expect(await bootstrapReminderNotifications()).toBe(0);
      expect(notificationTray.shown.map(({ body }) => body)).toEqual([
        '下午\n时间: 2026-03-05 15:00',
        '提前\n时间: 2026-03-06 10:00',
      ]);
      expect(scheduledIds()).toEqual([]);
    }
  });

  it('stay scheduled after a start without signal', async () => {
    await signInOnPhone(company, people.wangLei);
    const count = await bootstrapReminderNotifications();
    company.faults.refuse(/./);
    expect(await bootstrapReminderNotifications()).toBe(0);
    expect(count).toBeGreaterThan(0);
    expect(scheduledIds()).toHaveLength(count);
  });

  it.each([
    ['a sign-out', clearNotificationsForLogout],
    ['their cancellation', (ids: string[]) => void ids.map(cancelReminderNotification)],
    [
      'the deletion of the reminders',
      (ids: string[]) => Promise.all(ids.map((id) => silence({ id, calendar_event_id: null }))),
    ],
  ])('are not brought back by a rescheduling that began before %s', async (_, meanwhile) => {
    await signInOnPhone(company, people.wangLei);
    await rescheduleAllNotifications();
    company.requests.length = 0;
    const release = company.faults.hold('GET /api/v1/reminders');
    const run = rescheduleAllNotifications();
    await eventually(() => expect(company.requests).toHaveLength(1));
    await meanwhile(scheduledIds().map((id) => id.slice('reminder_'.length)));
    release();
    await run;
    await cancelReminderNotification('last in turn');
    expect(scheduledIds()).toEqual([]);
  });
});

it('warns at 9:00, 30 days before a renewal, but not when that time has already passed', async () => {
  setClock('2026-05-20T12:00:00');
  await setAppMode('offline');
  await saveLocalCustomers([
    { id: '7', name: '天山', renewal_date: '2026-07-01', contract_expiry_date: '2026-06-10' },
  ]);
  await rescheduleAllExpiryNotifications();
  expect(scheduled()).toMatchObject([
    {
      id: 'renewal_7',
      title: '【续约提醒】天山',
      body: '该客户的续约日期将于 30 天后到期（2026-07-01），请及时跟进！',
      at: new Date('2026-06-01T09:00:00'),
    },
  ]);
});

it.each([
  ['09:00', '2026-03-05T08:44:00', '2026-03-05T08:45:00'],
  ['09:00', '2026-03-05T08:50:00', '2026-03-06T08:45:00'],
  ['00:10', '2026-03-05T12:00:00', '2026-03-05T23:55:00'],
  ['00:10', '2026-03-05T23:58:00', '2026-03-06T23:55:00'],
])('keeps one clock-in alarm: for work at %s, set at %s, it rings at %s', async (start, now, at) => {
  setClock(now);
  await Promise.all([scheduleClockInReminder('18:00'), scheduleClockInReminder(start)]);
  expect(scheduled()).toMatchObject([{ at: new Date(at) }]);
});

it('cancels the alarms of all single appointments, even those made at the same moment', async () => {
  const inHours = (hours: number) =>
    scheduleAppointmentReminder(new Date(Date.now() + hours * 3_600_000), '天山');
  expect(await Promise.all([inHours(0.4), inHours(1), inHours(2)])).toEqual([null, ...scheduledIds()]);
  expect(scheduledIds()).toHaveLength(2);
  await cancelAllAppointmentReminders();
  expect(scheduledIds()).toEqual([]);
});

describe('messages of the backend', () => {
  it('are announced once each, five at a time', async () => {
    await signInOnPhone(company, people.liNa);
    company.sendBroadcast('📢 ', '周六检修');
    const { pollOnce } = new Broadcasts();
    await pollOnce();
    expect(notificationTray.shown).toHaveLength(5);
    expect(notificationTray.shown[0]).toMatchObject({ title: '全体广播', body: '周六检修' });
    await Promise.all([pollOnce(), pollOnce()]);
    expect(notificationTray.shown).toHaveLength(6);
  });

  it("ask for the permission once, and don't count as announced when it is refused", async () => {
    await signInOnPhone(company, people.liNa);
    permissionStates.set('notifications', 'denied');
    const { pollOnce } = new Broadcasts();
    await pollOnce();
    await pollOnce();
    expect(askedPermissions).toHaveLength(1);
    expect(storedEntries.has('notified_message_ids_v2')).toBe(false);
  });
});

describe('a tap on a notification', () => {
  async function ringing() {
    await setAppMode('offline');
    storedEntries.set('isLoggedIn', 'true');
    const reminder = { ...reminderIn(2), id: 'r1', created_at: '', customer_id: '7', customer_name: '天山' };
    await scheduleReminderNotification(reminder);
  }
  function listen() {
    const taps = new Taps();
    const opened: unknown[] = [];
    for (const start of [routeMessageTaps, handleReminderNotifications])
      start(taps, (...screen) => opened.push(screen));
    return { taps, opened };
  }

  it('opens the customer of the reminder once, and leaves one notice', async () => {
    await ringing();
    const { opened } = listen();
    deliverNotification('reminder_r1');
    await eventually(() => expect(toasts).toMatchObject([{ title: '预约提醒：天山' }]));
    tapNotification('reminder_r1', 1);
    tapNotification('reminder_r1', 1);
    await eventually(() => expect(opened).not.toEqual([]));
    await delay(100);
    expect(opened).toEqual([['/customer-detail', { id: '7' }]]);
    expect(await getLocalMessages()).toMatchObject([
      { id: `gen_remfired_r1_${todayKey()}`, type: 'reminder' },
    ]);

    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
    tapNotification('reminder_r1', 1);
    await delay(0);
    later.mockRestore();
    await eventually(() => expect(opened).toHaveLength(2));
  });

  it('that started the app opens its screen once the tabs are ready, and keeps the camera closed', async () => {
    await ringing();
    deliverNotification('reminder_r1');
    notificationTray.launchingTap = { ...notificationTray.shown[0]!, date: 1 };
    const { taps, opened } = listen();
    tapNotification('reminder_r1', 1);
    await delay(800);
    expect(opened).toEqual([]);
    taps.handleTabsShown();
    await eventually(() => expect(opened).toHaveLength(1));
    expect(await claimCameraOpening('offline')).toBe(false);
  });
});
