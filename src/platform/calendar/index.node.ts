import { onNewPhone } from '../node/newPhone';
import { checkPermission, requestPermission } from '../permissions/index.node';
import { movedTo } from './movedTo';
import type { CalendarAccess, CalendarEvent, DeviceCalendar } from './types';

interface Book {
  calendars: DeviceCalendar[];
  events: Map<string, CalendarEvent & { calendarId: string }>;
  failure: string | null;
}

const newBook = (): Book => ({
  calendars: [{ id: '1', title: '我的日历', allowsModifications: true, allowedAlarms: ['alert'] }],
  events: new Map(),
  failure: null,
});

export const calendarBook: Book = newBook();
onNewPhone(() => void Object.assign(calendarBook, newBook()));

let made = 0;

function check(id?: string): void {
  if (calendarBook.failure) throw new Error(calendarBook.failure);
  if (id !== undefined && !calendarBook.events.has(id)) throw new Error(`No event ${id}`);
}

export const calendar: CalendarAccess = {
  hasPermission: () => checkPermission('calendar'),
  askPermission: () => requestPermission('calendar'),
  async calendars() {
    check();
    return calendarBook.calendars;
  },
  async createEvent(calendarId, event) {
    check();
    const id = `event-${++made}`;
    calendarBook.events.set(id, { ...event, calendarId });
    return id;
  },
  async updateEvent(id, event) {
    check(id);
    calendarBook.events.set(id, { ...event, calendarId: calendarBook.events.get(id)?.calendarId ?? '' });
  },
  async eventsWithin(from, until) {
    check();
    return [...calendarBook.events]
      .filter(([, { startAt, endAt }]) => startAt >= from && endAt <= until)
      .map(([id, { title }]) => ({ id, title }));
  },
  async moveEvent(id, startAt) {
    check();
    const event = calendarBook.events.get(id);
    if (event) calendarBook.events.set(id, movedTo(event, startAt));
  },
  async rewordEvent(id, reword) {
    check();
    const event = calendarBook.events.get(id);
    if (event) calendarBook.events.set(id, { ...event, ...reword(event) });
  },
  async deleteEvent(id) {
    check();
    calendarBook.events.delete(id);
  },
};
