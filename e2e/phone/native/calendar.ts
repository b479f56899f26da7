import type { Engine } from '../engine/Engine';
import { permission, type Permissions } from './permissions';

const CALENDAR = {
  id: '1',
  title: '我的日历',
  allowsModifications: true,
  allowedReminders: ['default', 'alert'],
};

interface CalendarEvent {
  id?: string;
  title: string;
  notes?: string;
  /** Start and end are ISO texts. */
  startDate: string;
  endDate: string;
  alarms?: { relativeOffset: number }[];
}

/** Simulates a phone with one calendar. Returns its events by their ids. */
export function calendar(engine: Engine, permissions: Permissions): Map<string, CalendarEvent> {
  const events = new Map<string, CalendarEvent>();
  const { get, request, demand } = permission(engine, permissions, 'calendar');
  let lastId = 0;

  function found(id: string): CalendarEvent {
    demand();
    const event = events.get(id);
    if (event) return event;
    throw Object.assign(new Error(`Event with id ${id} could not be found`), { code: 'E_EVENT_NOT_FOUND' });
  }

  engine.expoModule('ExpoCalendar', {
    getCalendarPermissionsAsync: get,
    requestCalendarPermissionsAsync: request,
    async getCalendarsAsync() {
      demand();
      return [CALENDAR];
    },
    async getEventsAsync(from: string, until: string, calendars: string[]) {
      demand();
      const isWithin = ({ startDate, endDate }: CalendarEvent) => startDate >= from && endDate <= until;
      return calendars.includes(CALENDAR.id) ? [...events.values()].filter(isWithin) : [];
    },
    getEventByIdAsync: async (id: string) => found(id),
    async saveEventAsync(event: CalendarEvent) {
      demand();
      const id = event.id ?? String(++lastId);
      // An update without alarms takes them away.
      const before = event.id ? { ...found(id), alarms: [] } : {};
      events.set(id, structuredClone({ ...before, ...event, id }));
      return id;
    },
    deleteEventAsync: async ({ id }: { id: string }) => void events.delete(found(id).id!),
  });
  return events;
}
