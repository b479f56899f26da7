import { createSignOutCheck } from '@/core/guards/signOut';
import { mapInPool } from '@/core/lib/async';
import { notifications } from '@/platform/notifications';
import type { NotificationRequest, ScheduledNotification } from '@/platform/notifications/types';
import {
  alarmId,
  appointmentMoment,
  initReminderTables,
  inScheduleTurn,
  isCompleted,
  isOrphaned,
  ownReminderTest,
  readReminders,
  type Reminder,
} from '@/records/reminders';

import { attempt } from './attempt';
import {
  DEFAULT_ADVANCE_MINUTES,
  getAdvanceMinutes,
  initNotificationService,
  isNotificationEnabled,
  LOG_TAG,
  mayNotify,
  REMINDER_CHANNEL,
} from './notificationService';

/**
 * Notifications of stored reminders. They are kept in the phone's own schedule and recognised by the prefix of
 * their ids.
 */

export type ReminderNotificationData = {
  reminderId: string;
  customerId?: string | null;
  customerName?: string | null;
  appointmentDate: string;
  appointmentTime: string;
};

const ID_PREFIX = alarmId('');
/**
 * Android allows an app 500 alarms, and other notifications need some of them. Later reminders are scheduled at
 * later starts.
 */
const MOST = 400;
/** Number of simultaneous calls to the phone's schedule. */
const AT_ONCE = 25;

/** Returns the notification of a reminder; null if it shouldn't ring. */
function alarmOf(reminder: Reminder, advanceMinutes: number): (NotificationRequest & { id: string }) | null {
  const { id, customer_id, customer_name, content, appointment_date, appointment_time } = reminder;
  const at = appointmentMoment(appointment_date, appointment_time) - advanceMinutes * 60_000;
  if (!(at > Date.now()) || isCompleted(reminder)) return null;
  const data: ReminderNotificationData = {
    reminderId: id,
    customerId: customer_id,
    customerName: customer_name,
    appointmentDate: appointment_date,
    appointmentTime: appointment_time,
  };
  return {
    id: alarmId(id),
    title: `预约提醒: ${customer_name || '客户'}`,
    body: `${content || '您有一个预约即将到来'}\n时间: ${appointment_date} ${appointment_time}`,
    data,
    at: new Date(at),
    channelId: REMINDER_CHANNEL,
  };
}

const scheduledAlarms = async () =>
  (await notifications.scheduled()).filter(({ id }) => id.startsWith(ID_PREFIX));

const cancelAlarms = (going: readonly { id: string }[]) =>
  mapInPool(going, AT_ONCE, ({ id }) => notifications.cancel(id));

async function cancelAlarmsExcept(staying: ReadonlySet<string> = new Set()): Promise<void> {
  await cancelAlarms((await scheduledAlarms()).filter(({ id }) => !staying.has(id)));
}

const inOrder = <Alarm extends { at: Date | null }>(alarms: readonly Alarm[]): Alarm[] =>
  [...alarms].sort((one, other) => Number(one.at) - Number(other.at));

/** Returns the notification's id; null when there is nothing to schedule. */
export function scheduleReminderNotification(
  reminder: Reminder,
  advanceMinutes = DEFAULT_ADVANCE_MINUTES,
): Promise<string | null> {
  const hasSignedOut = createSignOutCheck();
  const schedule = async () => {
    const mayRing = (await mayNotify()) && (await ownReminderTest())(reminder);
    const alarm = mayRing ? alarmOf(reminder, advanceMinutes) : null;
    if (!alarm || hasSignedOut()) return null;
    const scheduled = await notifications.schedule(alarm);
    await cancelAlarms(inOrder(await scheduledAlarms()).slice(MOST));
    return scheduled;
  };
  return attempt(`${LOG_TAG} scheduling failed:`, () => inScheduleTurn(schedule), null);
}

export const cancelReminderNotification = (reminderId: string): Promise<void> =>
  attempt(`${LOG_TAG} cancelling failed:`, () =>
    inScheduleTurn(() => notifications.cancel(alarmId(reminderId))),
  );

export const cancelAllReminderNotifications = (): Promise<void> =>
  attempt(`${LOG_TAG} cancelling all failed:`, () => inScheduleTurn(() => cancelAlarmsExcept()));

let isBehind = false;

/**
 * Returns whether reminders can be scheduled now that couldn't be before: notifications weren't allowed, or the
 * backend didn't answer.
 */
export const canRetryScheduling = async (): Promise<boolean> => isBehind && (await mayNotify());

/**
 * Returns the notifications to schedule. Those whose time has passed unseen have a null `at` and are shown at
 * once: the phone's power saving stopped the app, a colleague has moved the appointment forward, or the user
 * has chosen a longer lead time.
 */
async function comingAlarms() {
  isBehind = true;
  if (!(await mayNotify())) return [];
  const advanceMinutes = await getAdvanceMinutes();
  // The phone removes a notification from its schedule when it shows it.
  const unseen = new Set((await scheduledAlarms()).map(({ id }) => id));
  await initReminderTables();
  const isOwn = await ownReminderTest();
  const open = (await readReminders()).filter(
    (reminder) => reminder.effective_status !== 'expired' && isOwn(reminder),
  );
  isBehind = false;
  const areOrphaned = await mapInPool(open, AT_ONCE, isOrphaned);
  return open
    .filter((_, index) => !areOrphaned[index])
    .flatMap((reminder) => {
      const alarm = alarmOf(reminder, advanceMinutes);
      if (alarm || !unseen.has(alarmId(reminder.id))) return alarm ?? [];
      const atAppointment = alarmOf(reminder, 0);
      return atAppointment ? { ...atAppointment, at: null } : [];
    });
}

/**
 * Updates the phone's schedule from the stored reminders and returns how many will ring. Throws, and leaves the
 * schedule unchanged, when they can't be read. An alarm that stays is replaced and never cancelled first, as
 * the app may be closed at any moment.
 */
export function rescheduleOrFail(): Promise<number> {
  const hasSignedOut = createSignOutCheck();
  return inScheduleTurn(async () => {
    const alarms = hasSignedOut() ? [] : await comingAlarms();
    if (hasSignedOut()) return 0;
    const coming = inOrder(alarms.filter(({ at }) => at !== null)).slice(0, MOST);
    const schedule = (some: typeof alarms) =>
      mapInPool(some, AT_ONCE, async (alarm) =>
        hasSignedOut()
          ? null
          : attempt(`${LOG_TAG} scheduling failed:`, () => notifications.schedule(alarm), null),
      );
    await schedule(alarms.filter(({ at }) => at === null));
    await cancelAlarmsExcept(new Set(coming.map(({ id }) => id)));
    return (await schedule(coming)).filter(Boolean).length;
  });
}

/** Works like `rescheduleOrFail`, but returns 0 on failure. */
export const rescheduleAllNotifications = (): Promise<number> =>
  attempt(`${LOG_TAG} rescheduling failed:`, rescheduleOrFail, 0);

/** Schedules the reminders at every start. Never throws. */
export async function bootstrapReminderNotifications(): Promise<number> {
  const hasSignedOut = createSignOutCheck();
  await initNotificationService();
  return (await isNotificationEnabled()) && !hasSignedOut() ? rescheduleAllNotifications() : 0;
}

export const getScheduledNotifications = (): Promise<ScheduledNotification[]> =>
  attempt(`${LOG_TAG} listing failed:`, scheduledAlarms, []);

export const getScheduledNotificationCount = async (): Promise<number> =>
  (await getScheduledNotifications()).length;
