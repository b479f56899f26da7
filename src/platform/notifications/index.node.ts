import { onNewPhone } from '../node/newPhone';
import { checkPermission, requestPermission } from '../permissions/index.node';
import type { NotificationChannel, NotificationEvent, NotificationRequest, Notifications } from './types';

type Kept = NotificationRequest & { id: string };

interface Tray {
  channels: Map<string, NotificationChannel>;
  scheduled: Map<string, Kept>;
  shown: Kept[];
  badge: number;
  launchingTap: NotificationEvent | null;
  /** Makes every operation fail while set. */
  failure: string | null;
}

const newTray = (): Tray => ({
  channels: new Map(),
  scheduled: new Map(),
  shown: [],
  badge: 0,
  launchingTap: null,
  failure: null,
});

export const notificationTray: Tray = newTray();
const received = new Set<(event: NotificationEvent) => void>();
const tapped = new Set<(event: NotificationEvent) => void>();
let made = 0;

onNewPhone(() => {
  Object.assign(notificationTray, newTray());
  received.clear();
  tapped.clear();
});

async function ready(): Promise<void> {
  if (notificationTray.failure) throw new Error(notificationTray.failure);
}

const eventOf = ({ id, title, body, data }: Kept, date = Date.now()): NotificationEvent => ({
  id,
  title,
  body,
  data,
  date,
});

function show(request: Kept): void {
  notificationTray.shown.push(request);
  received.forEach((listener) => listener(eventOf(request)));
}

/** Android's limit for scheduled notifications. */
const MOST_ALARMS = 500;

/** Lets a scheduled notification appear as if its time had come. */
export function deliverNotification(id: string): void {
  const request = notificationTray.scheduled.get(id);
  if (!request) throw new Error(`No notification ${id} is scheduled`);
  notificationTray.scheduled.delete(id);
  show(request);
}

export function tapNotification(id: string, date?: number): void {
  const request = notificationTray.shown.find((one) => one.id === id);
  if (!request) throw new Error(`No notification ${id} is shown`);
  tapped.forEach((listener) => listener(eventOf(request, date)));
}

export const notifications: Notifications = {
  hasPermission: () => checkPermission('notifications'),
  askPermission: () => requestPermission('notifications'),
  async prepare(channel) {
    await ready();
    notificationTray.channels.set(channel.channelId, channel);
  },
  async schedule(request) {
    await ready();
    const kept = { ...request, id: request.id ?? `notification-${++made}` };
    if (request.at && notificationTray.scheduled.size >= MOST_ALARMS) throw new Error('Too many alarms');
    if (request.at) notificationTray.scheduled.set(kept.id, kept);
    else show(kept);
    return kept.id;
  },
  async scheduled() {
    await ready();
    return [...notificationTray.scheduled.values()].map((one) => ({ ...eventOf(one), at: one.at }));
  },
  async cancel(id) {
    await ready();
    notificationTray.scheduled.delete(id);
  },
  async cancelAll() {
    await ready();
    notificationTray.scheduled.clear();
  },
  async dismissAll() {
    await ready();
    notificationTray.shown = [];
  },
  async setBadge(count) {
    await ready();
    notificationTray.badge = count;
  },
  onReceived(listener) {
    received.add(listener);
    return () => void received.delete(listener);
  },
  onTapped(listener) {
    tapped.add(listener);
    return () => void tapped.delete(listener);
  },
  launchingTap: async () => notificationTray.launchingTap,
};
