import { checkPermission, requestPermission } from '../permissions/index.web';
import { registerDevice } from '../web/device.web';
import { deviceStore } from '../web/deviceStore.web';
import { movedTo } from './movedTo';
import type { CalendarAccess, CalendarEvent, DeviceCalendar } from './types';

type KeptEvent = CalendarEvent & { id: string; calendarId: string };

const EVENTS = 'calendar:events';
let calendars: DeviceCalendar[] = [
  { id: '1', title: '我的日历', allowsModifications: true, allowedAlarms: ['alert'] },
];
let failure: string | null = null;

const events = async (): Promise<KeptEvent[]> => (await deviceStore.get<KeptEvent[]>(EVENTS)) ?? [];

async function ready(): Promise<void> {
  if (failure) throw new Error(failure);
  if (!(await checkPermission('calendar'))) throw new Error('Missing permission for the calendar');
}

const othersThan = async (id: string): Promise<KeptEvent[]> =>
  (await events()).filter((event) => event.id !== id);

export const calendar: CalendarAccess = {
  hasPermission: () => checkPermission('calendar'),
  askPermission: () => requestPermission('calendar'),
  async calendars() {
    await ready();
    return calendars;
  },
  async createEvent(calendarId, event) {
    await ready();
    if (!calendars.find(({ id }) => id === calendarId)?.allowsModifications) {
      throw new Error('The calendar can only be read');
    }
    const id = crypto.randomUUID();
    await deviceStore.put(EVENTS, [...(await events()), { ...event, id, calendarId }]);
    return id;
  },
  async updateEvent(id, event) {
    await ready();
    const present = (await events()).find((kept) => kept.id === id);
    if (!present) throw new Error(`No event ${id}`);
    await deviceStore.put(EVENTS, [...(await othersThan(id)), { ...present, ...event }]);
  },
  async eventsWithin(from, until) {
    await ready();
    return (await events()).filter(({ startAt, endAt }) => startAt >= from && endAt <= until);
  },
  async moveEvent(id, startAt) {
    await ready();
    const event = (await events()).find((kept) => kept.id === id);
    if (event) await deviceStore.put(EVENTS, [...(await othersThan(id)), movedTo(event, startAt)]);
  },
  async rewordEvent(id, reword) {
    await ready();
    const event = (await events()).find((kept) => kept.id === id);
    if (event) await deviceStore.put(EVENTS, [...(await othersThan(id)), { ...event, ...reword(event) }]);
  },
  async deleteEvent(id) {
    await ready();
    await deviceStore.put(EVENTS, await othersThan(id));
  },
};

registerDevice('calendar', {
  events,
  clear: () => deviceStore.remove([EVENTS]),
  calendars: (given: DeviceCalendar[]) => void (calendars = given),
  fail: (message: string | null) => void (failure = message),
});
