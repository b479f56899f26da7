import * as Calendar from 'expo-calendar/legacy';

import { checkPermission, requestPermission } from '../permissions';
import type { CalendarAccess, CalendarEvent } from './types';

const details = ({ title, notes, location, startAt, endAt, timeZone, alarms }: CalendarEvent) => ({
  title,
  notes,
  location,
  startDate: startAt,
  endDate: endAt,
  timeZone,
  alarms: alarms.map((minutes) => ({ relativeOffset: 0 - minutes, method: Calendar.AlarmMethod.ALERT })),
});

const find = (id: string) =>
  Calendar.getEventAsync(id).catch((error: { code?: string }) => {
    if (error.code === 'E_EVENT_NOT_FOUND') return null;
    throw error;
  });

const isThere = (id: string): Promise<boolean> =>
  find(id).then(
    (event) => event !== null,
    () => true,
  );

export const calendar: CalendarAccess = {
  hasPermission: () => checkPermission('calendar'),
  askPermission: () => requestPermission('calendar'),
  async calendars() {
    const calendars = await Calendar.getCalendarsAsync(Calendar.EntityTypes.EVENT);
    return calendars.map(({ id, title, allowsModifications, allowedReminders = [] }) => ({
      id,
      title,
      allowsModifications,
      allowedAlarms: allowedReminders,
    }));
  },
  createEvent: (calendarId, event) => Calendar.createEventAsync(calendarId, details(event)),
  updateEvent: async (id, event) => void (await Calendar.updateEventAsync(id, details(event))),
  async eventsWithin(from, until) {
    const ids = (await Calendar.getCalendarsAsync(Calendar.EntityTypes.EVENT)).map(({ id }) => id);
    const events = ids.length > 0 ? await Calendar.getEventsAsync(ids, from, until) : [];
    return events.map(({ id, title }) => ({ id, title }));
  },
  async moveEvent(id, startAt) {
    const event = await find(id);
    if (!event) return;
    const [start, end] = [event.startDate, event.endDate].map((date) => new Date(date).getTime());
    if (start === startAt.getTime()) return;
    // An update without alarms would remove them.
    const endDate = new Date(startAt.getTime() + end! - start!);
    await Calendar.updateEventAsync(id, { startDate: startAt, endDate, alarms: event.alarms });
  },
  async rewordEvent(id, reword) {
    const event = await find(id);
    if (!event) return;
    const { title, notes, location, alarms } = event;
    const texts = reword({ title: title ?? '', notes: notes ?? '', location: location ?? '' });
    await Calendar.updateEventAsync(id, { ...texts, alarms });
  },
  async deleteEvent(id) {
    try {
      await Calendar.deleteEventAsync(id);
    } catch (error) {
      if (await isThere(id)) throw error;
    }
  },
};
