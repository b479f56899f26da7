import type { Engine } from '../engine/Engine';
import { permission, type Permissions } from './permissions';

const EMITTER = 'ExpoNotificationsEmitter';
const TAP = 'expo.modules.notifications.actions.DEFAULT';

/** Modules that the package loads, but that only push messages need. */
const UNUSED = [
  'ExpoPushTokenManager',
  'ExpoBackgroundNotificationTasksModule',
  'ExpoNotificationCategoriesModule',
  'ExpoNotificationChannelGroupManager',
];

/** Android doesn't allow an app more scheduled alarms than this. */
const MOST_ALARMS = 500;

interface Content {
  title: string;
  body: string;
  data?: Record<string, unknown>;
}

interface Notification extends Content {
  id: string;
  /** When it is due. */
  at: number;
}

/** Simulates notifications. A scheduled one is shown when the phone's clock reaches its time. */
export function notifications(engine: Engine, permissions: Permissions) {
  const { clock } = engine;
  const { get, request } = permission(engine, permissions, 'notifications');
  let lastTap: object | null = null;

  const requestOf = ({ id, at, ...content }: Notification) => ({
    identifier: id,
    content,
    trigger: { type: 'date', value: at },
  });
  const eventOf = (notification: Notification) => ({
    date: notification.at,
    request: requestOf(notification),
  });

  const state = {
    /** Notifications by their ids. */
    scheduled: new Map<string, Notification>(),
    shown: new Map<string, Notification>(),
    badge: 0,
    /** Taps a shown notification. An app that isn't running learns of the tap at its start. */
    tap(id: string): void {
      const notification = state.shown.get(id);
      if (!notification) throw new Error(`No notification ${id} is shown, but: ${[...state.shown.keys()]}`);
      state.shown.delete(id);
      lastTap = { actionIdentifier: TAP, notification: eventOf(notification) };
      engine.emit(EMITTER, 'onDidReceiveNotificationResponse', lastTap);
    },
  };

  function show(notification: Notification): void {
    const { id } = notification;
    if (permissions.notifications === 'granted') state.shown.set(id, notification);
    engine.emit(EMITTER, 'onDidReceiveNotification', eventOf(notification));
    engine.emit('ExpoNotificationsHandlerModule', 'onHandleNotification', {
      id,
      notification: eventOf(notification),
    });
  }

  engine.expoModule('ExpoNotificationScheduler', {
    async scheduleNotificationAsync(
      id: string,
      { title, body, data }: Content,
      trigger: { timestamp?: number } | null,
    ) {
      const notification = {
        id,
        title,
        body,
        data: structuredClone(data),
        at: trigger?.timestamp ?? clock.now,
      };
      if (trigger?.timestamp === undefined) {
        show(notification);
        return id;
      }
      if (state.scheduled.size >= MOST_ALARMS) throw new Error('Maximum limit of concurrent alarms reached');
      state.scheduled.set(id, notification);
      clock.alarm(notification.at, () => {
        if (state.scheduled.get(id) !== notification) return;
        state.scheduled.delete(id);
        show(notification);
      });
      return id;
    },
    getAllScheduledNotificationsAsync: async () => [...state.scheduled.values()].map(requestOf),
    cancelScheduledNotificationAsync: async (id: string) => void state.scheduled.delete(id),
    cancelAllScheduledNotificationsAsync: async () => state.scheduled.clear(),
  });
  engine.expoModule('ExpoNotificationPresenter', {
    getPresentedNotificationsAsync: async () => [...state.shown.values()].map(eventOf),
    dismissNotificationAsync: async (id: string) => void state.shown.delete(id),
    dismissAllNotificationsAsync: async () => state.shown.clear(),
  });
  engine.expoModule(EMITTER, {
    getLastNotificationResponse: () => lastTap,
    clearLastNotificationResponse: () => void (lastTap = null),
  });
  engine.expoModule('ExpoBadgeModule', {
    getBadgeCountAsync: async () => state.badge,
    async setBadgeCountAsync(count: number) {
      state.badge = count;
      return true;
    },
  });
  engine.expoModule('ExpoNotificationPermissionsModule', {
    getPermissionsAsync: get,
    requestPermissionsAsync: request,
  });
  engine.expoModule('ExpoNotificationsHandlerModule', { handleNotificationAsync: async () => undefined });
  engine.expoModule('ExpoNotificationChannelManager', {
    setNotificationChannelAsync: async (id: string) => ({ id }),
  });
  engine.expoModule('NotificationsServerRegistrationModule', { getRegistrationInfoAsync: async () => null });
  for (const name of UNUSED) engine.expoModule(name, {});
  return state;
}
