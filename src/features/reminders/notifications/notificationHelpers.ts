import { NOTIFICATION_KEYS } from '@/core/guards/signOut';
import { inTurn } from '@/core/lib/async';
import { jsonList } from '@/core/storage/jsonEntry';
import { keyValue } from '@/platform/keyValue';
import { openSystemSettings } from '@/platform/linking';
import { notifications } from '@/platform/notifications';
import type { ScheduledNotification } from '@/platform/notifications/types';
import { fixed } from '@/ui/basics/theme';

import { attempt } from './attempt';

/**
 * The notification permission as the settings ask for it, and single notifications, whose generated ids the
 * phone remembers. Nothing here throws. The notifications are offered to screens; none calls them.
 */

const ASKED_KEY = 'notification_permission_requested';
const APPOINTMENT_CHANNEL = 'appointment-reminder';
const CHANNELS = [
  { channelId: 'default', name: '默认通知', lightColor: fixed.blue },
  { channelId: 'checkin-reminder', name: '打卡提醒', lightColor: fixed.blue },
  { channelId: APPOINTMENT_CHANNEL, name: '预约提醒', lightColor: '#ff6b00' },
];

export const hasNotificationPermission = (): Promise<boolean> =>
  attempt('检查通知权限失败:', () => notifications.hasPermission(), false);

export const requestNotificationPermission = (): Promise<boolean> =>
  attempt(
    '请求通知权限失败:',
    async () => {
      const isGranted = (await notifications.hasPermission()) || (await notifications.askPermission());
      await keyValue.set(ASKED_KEY, 'true');
      return isGranted;
    },
    false,
  );

export const openNotificationSettings = (): Promise<void> => attempt('打开通知设置失败:', openSystemSettings);

export const setupNotificationChannels = (): Promise<void> =>
  attempt('设置通知渠道失败:', async () => {
    for (const channel of CHANNELS) await notifications.prepare(channel);
  });

export const getAllScheduledNotifications = (): Promise<ScheduledNotification[]> =>
  attempt('获取已调度通知失败:', () => notifications.scheduled(), []);

/** Returns the moment that many minutes before a time of day: today, or tomorrow when that has passed. */
function getNextReminderTime(time: string, minutesBefore: number): Date {
  const [hour = NaN, minute = NaN] = time.split(':').map(Number);
  const moment = new Date();
  moment.setHours(hour, minute - minutesBefore, 0, 0);
  if (Number.isNaN(moment.getTime())) throw new Error(`No time of day: ${time}`);
  while (moment.getTime() <= Date.now()) moment.setDate(moment.getDate() + 1);
  return moment;
}

/**
 * Creates the functions that schedule and cancel the notification before work starts or ends. There is only one
 * of each.
 */
function clockReminder(key: string, occasion: '上班' | '下班', type: string, usualMinutes: number) {
  const cancel = () =>
    attempt(`取消${occasion}打卡提醒失败:`, async () => {
      const id = await keyValue.get(key);
      if (!id) return;
      await notifications.cancel(id);
      await keyValue.remove(key);
    });
  const replace = async (time: string, minutesBefore: number) => {
    await cancel();
    const id = await notifications.schedule({
      title: `${occasion}打卡提醒`,
      body: `距离${occasion}时间（${time}）还有 ${minutesBefore} 分钟，请记得打卡！`,
      data: { type },
      at: getNextReminderTime(time, minutesBefore),
    });
    await keyValue.set(key, id);
    return id;
  };
  return {
    cancel: (): Promise<void> => inTurn(key, cancel),
    schedule: (time: string, minutesBefore = usualMinutes): Promise<string | null> =>
      inTurn(key, () => attempt(`设置${occasion}打卡提醒失败:`, () => replace(time, minutesBefore), null)),
  };
}

const clockIn = clockReminder(NOTIFICATION_KEYS.clockIn, '上班', 'clock_in_reminder', 15);
const clockOut = clockReminder(NOTIFICATION_KEYS.clockOut, '下班', 'clock_out_reminder', 5);

export const { schedule: scheduleClockInReminder, cancel: cancelClockInReminder } = clockIn;
export const { schedule: scheduleClockOutReminder, cancel: cancelClockOutReminder } = clockOut;

export async function cancelAllCheckinReminders(): Promise<void> {
  await cancelClockInReminder();
  await cancelClockOutReminder();
}

const appointmentIds = jsonList<string>(NOTIFICATION_KEYS.appointments, { unreadableIsEmpty: true });
const APPOINTMENTS = 'appointment notifications';

/** Returns the notification's id; null when its time has passed. */
export function scheduleAppointmentReminder(
  appointment: Date,
  customerName: string,
  minutesBefore = 30,
): Promise<string | null> {
  const schedule = async () => {
    const at = new Date(appointment.getTime() - minutesBefore * 60_000);
    if (!(at.getTime() > Date.now())) return null;
    let id: string | null = null;
    // Scheduled inside the change: if the list can't be read, no notification remains that can't be cancelled.
    await appointmentIds.change(async (ids) => {
      id = await notifications.schedule({
        title: '预约提醒',
        body: `${minutesBefore} 分钟后有客户「${customerName}」的预约，请做好准备！`,
        data: { type: 'appointment_reminder', customerName },
        at,
        channelId: APPOINTMENT_CHANNEL,
      });
      return [...ids, id];
    });
    return id;
  };
  return attempt('设置预约提醒失败:', () => inTurn(APPOINTMENTS, schedule), null);
}

export const cancelAppointmentReminder = (id: string): Promise<void> =>
  attempt('取消预约提醒失败:', () =>
    inTurn(APPOINTMENTS, async () => {
      await notifications.cancel(id);
      await appointmentIds.change((ids) => (ids.length > 0 ? ids.filter((other) => other !== id) : ids));
    }),
  );

export const cancelAllAppointmentReminders = (): Promise<void> =>
  attempt('取消所有预约提醒失败:', () =>
    inTurn(APPOINTMENTS, async () => {
      for (const id of await appointmentIds.readStrict()) await notifications.cancel(id);
      await appointmentIds.remove();
    }),
  );
