import { checkPermission, requestPermission } from '../permissions/index.web';
import { registerDevice } from '../web/device.web';
import { deviceStore } from '../web/deviceStore.web';
import type { NotificationEvent, Notifications, ScheduledNotification } from './types';

const SCHEDULE = 'notifications:scheduled';
const LAUNCH = 'notifications:launch';
/** How often the schedule is looked at. */
const TICK_MS = 1_000;

const received = new Set<(event: NotificationEvent) => void>();
const tapped = new Set<(event: NotificationEvent) => void>();
const shown: { event: NotificationEvent; close?: () => void }[] = [];
let badge = 0;

const scheduled = async (): Promise<ScheduledNotification[]> =>
  (await deviceStore.get<ScheduledNotification[]>(SCHEDULE)) ?? [];

type Edit = (list: ScheduledNotification[]) => ScheduledNotification[];

/** Each change reads and writes the whole list, so they run in turn; waiting ones are written together. */
let lastWrite: Promise<unknown> = Promise.resolve();
let waiting: { edits: Edit[]; written: Promise<void> } | null = null;
function change(edit: Edit): Promise<void> {
  if (!waiting) {
    const edits: Edit[] = [];
    const written = lastWrite.then(async () => {
      const stored = await scheduled().finally(() => (waiting = null));
      const edited = edits.reduce((list, next) => next(list), stored);
      await deviceStore.put(SCHEDULE, edited);
    });
    lastWrite = written.catch(() => undefined);
    waiting = { edits, written };
  }
  waiting.edits.push(edit);
  return waiting.written;
}

const without = (id: string) => (list: ScheduledNotification[]) => list.filter((one) => one.id !== id);

function tap(event: NotificationEvent): void {
  window.focus();
  tapped.forEach((listener) => listener(event));
}

function show({ id, title, body, data }: ScheduledNotification): void {
  const event: NotificationEvent = { id, title, body, data, date: Date.now() };
  let close: (() => void) | undefined;
  if ('Notification' in window && Notification.permission === 'granted') {
    const notification = new Notification(title, { body, tag: id });
    notification.onclick = () => tap(event);
    close = () => notification.close();
  }
  shown.push({ event, close });
  received.forEach((listener) => listener(event));
}

async function showDue(): Promise<void> {
  const isDue = ({ at }: ScheduledNotification) => at !== null && at.getTime() <= Date.now();
  const due = (await scheduled()).filter(isDue);
  if (due.length === 0) return;
  await change((list) => list.filter((one) => !isDue(one)));
  due.forEach(show);
}

function shownOne(id: string): NotificationEvent {
  const found = shown.findLast(({ event }) => event.id === id);
  if (!found) throw new Error(`No notification ${id} is shown`);
  return found.event;
}

export const notifications: Notifications = {
  hasPermission: () => checkPermission('notifications'),
  askPermission: () => requestPermission('notifications'),
  prepare: async () => undefined,
  async schedule({ id = crypto.randomUUID(), title, body, data, at }) {
    const request = { id, title, body, data, at };
    if (at) await change((list) => [...without(id)(list), request]);
    else if (await checkPermission('notifications')) show(request);
    return id;
  },
  scheduled,
  cancel: (id) => change(without(id)),
  cancelAll: () => change(() => []),
  async dismissAll() {
    for (const { close } of shown.splice(0)) close?.();
  },
  async setBadge(count) {
    badge = count;
  },
  onReceived(listener) {
    received.add(listener);
    return () => void received.delete(listener);
  },
  onTapped(listener) {
    tapped.add(listener);
    return () => void tapped.delete(listener);
  },
  async launchingTap() {
    const event = await deviceStore.get<NotificationEvent>(LAUNCH);
    await deviceStore.remove([LAUNCH]);
    return event ?? null;
  },
};

if (typeof window !== 'undefined') {
  setInterval(showDue, TICK_MS);
  registerDevice('notifications', {
    scheduled,
    shown: () => shown.map(({ event }) => event),
    badge: () => badge,
    async deliver(id: string) {
      const request = (await scheduled()).find((one) => one.id === id);
      if (!request) throw new Error(`No notification ${id} is scheduled`);
      await change(without(id));
      show(request);
    },
    tap: (id: string) => tap(shownOne(id)),
    launchBy: (id: string) => deviceStore.put(LAUNCH, shownOne(id)),
  });
}
