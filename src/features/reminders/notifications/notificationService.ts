import { keyValue } from '@/platform/keyValue';
import { notifications } from '@/platform/notifications';
import { permissionState } from '@/platform/permissions';
import { fixed } from '@/ui/basics/theme';

import { attempt } from './attempt';

/** What the notifications of reminders and messages share: their channel, the permission and the user's settings. */

export const REMINDER_CHANNEL = 'appointment-reminders';
export const DEFAULT_ADVANCE_MINUTES = 30;
export const LOG_TAG = '[NotificationService]';

const ENABLED_KEY = '@notification_enabled';
const ADVANCE_KEY = '@notification_advance_minutes';

type PermissionStatus = 'granted' | 'denied' | 'undetermined';

export const prepareChannel = (channelId: string, name: string): Promise<void> =>
  notifications.prepare({ channelId, name, lightColor: fixed.blue });

/** Prepares the phone for notifications of reminders. Can be called any number of times. */
export const initNotificationService = (): Promise<void> =>
  attempt(`${LOG_TAG} init failed:`, () => prepareChannel(REMINDER_CHANNEL, '预约提醒'));

export async function getNotificationPermissionStatus(): Promise<PermissionStatus> {
  const state = await permissionState('notifications');
  return state === 'blocked' ? 'denied' : state;
}

export const requestNotificationPermission = (): Promise<boolean> =>
  attempt(
    `${LOG_TAG} permission request failed:`,
    async () => (await notifications.hasPermission()) || notifications.askPermission(),
    false,
  );

/** Returns whether the app's own switch is on, as it is until the user switches it off. */
export const isNotificationEnabled = async (): Promise<boolean> =>
  ((await keyValue.get(ENABLED_KEY).catch(() => null)) ?? 'true') === 'true';

export const setNotificationEnabled = (isEnabled: boolean): Promise<void> =>
  attempt(`${LOG_TAG} switch not stored:`, () => keyValue.set(ENABLED_KEY, String(isEnabled)));

/** Returns how many minutes before an appointment the phone rings. */
export async function getAdvanceMinutes(): Promise<number> {
  const minutes = parseInt((await keyValue.get(ADVANCE_KEY).catch(() => null)) ?? '', 10);
  return Number.isNaN(minutes) ? DEFAULT_ADVANCE_MINUTES : minutes;
}

export const setAdvanceMinutes = (minutes: number): Promise<void> =>
  attempt(`${LOG_TAG} lead time not stored:`, () => keyValue.set(ADVANCE_KEY, String(minutes)));

/** Returns whether both the system and the app's own switch allow notifications. */
export async function mayNotify(): Promise<boolean> {
  if (!(await isNotificationEnabled())) return false;
  const status = await getNotificationPermissionStatus();
  if (status !== 'granted') console.info(`${LOG_TAG} permission is ${status}`);
  return status === 'granted';
}

/** Shows a test notification and returns whether that worked. Offered to screens; none calls it. */
export const sendTestNotification = (): Promise<boolean> =>
  attempt(
    `${LOG_TAG} test notification failed:`,
    async () => {
      if (!(await mayNotify())) return false;
      await notifications.schedule({
        title: 'Kelvane - 通知测试',
        body: '通知权限已成功开通！您将在此收到预约提醒和到期预警通知。',
        data: { type: 'test' },
        at: null,
        channelId: REMINDER_CHANNEL,
      });
      return true;
    },
    false,
  );
