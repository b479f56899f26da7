import * as Package from 'expo-notifications';

import { checkPermission, requestPermission } from '../permissions';
import type { NotificationEvent, Notifications } from './types';

const VIBRATION = [0, 250, 250, 250];

/** Notifications look the same whether the app is open or not. */
Package.setNotificationHandler({
  handleNotification: async () => ({
    shouldShowBanner: true,
    shouldShowList: true,
    shouldPlaySound: true,
    shouldSetBadge: true,
  }),
});

const textsOf = ({ identifier, content }: Package.NotificationRequest) => ({
  id: identifier,
  title: content.title ?? '',
  body: content.body ?? '',
  data: content.data ?? {},
});

const eventOf = ({ date, request }: Package.Notification): NotificationEvent => ({
  ...textsOf(request),
  date,
});

function triggerOf(at: Date | null, channelId?: string): Package.NotificationTriggerInput {
  if (at) return { type: Package.SchedulableTriggerInputTypes.DATE, date: at, channelId };
  return channelId ? { channelId } : null;
}

export const notifications: Notifications = {
  hasPermission: () => checkPermission('notifications'),
  askPermission: () => requestPermission('notifications'),
  async prepare({ channelId, name, lightColor }) {
    await Package.setNotificationChannelAsync(channelId, {
      name,
      lightColor,
      importance: Package.AndroidImportance.HIGH,
      vibrationPattern: VIBRATION,
      enableVibrate: true,
      sound: 'default',
      showBadge: true,
    });
  },
  schedule: ({ id, title, body, data, at, channelId, keepWhenTapped = false }) =>
    Package.scheduleNotificationAsync({
      identifier: id,
      content: {
        title,
        body,
        data,
        sound: 'default',
        priority: Package.AndroidNotificationPriority.HIGH,
        autoDismiss: !keepWhenTapped,
      },
      trigger: triggerOf(at, channelId),
    }),
  async scheduled() {
    const requests = await Package.getAllScheduledNotificationsAsync();
    return requests.map((request) => {
      const { trigger } = request;
      const at = trigger && 'value' in trigger ? new Date(Number(trigger.value)) : null;
      return { ...textsOf(request), at };
    });
  },
  cancel: Package.cancelScheduledNotificationAsync,
  cancelAll: Package.cancelAllScheduledNotificationsAsync,
  dismissAll: Package.dismissAllNotificationsAsync,
  setBadge: async (count) => void (await Package.setBadgeCountAsync(count)),
  onReceived(listener) {
    const subscription = Package.addNotificationReceivedListener((event) => listener(eventOf(event)));
    return () => subscription.remove();
  },
  onTapped(listener) {
    const subscription = Package.addNotificationResponseReceivedListener(({ notification }) =>
      listener(eventOf(notification)),
    );
    return () => subscription.remove();
  },
  async launchingTap() {
    const response = Package.getLastNotificationResponse();
    return response && eventOf(response.notification);
  },
};
