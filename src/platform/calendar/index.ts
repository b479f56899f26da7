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

const isThere = (id: string): Promise<boolean> =>
  Calendar.getEventAsync(id).then(
    () => true,
    (error: { code?: string }) => error.code !== 'E_EVENT_NOT_FOUND',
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
  async deleteEvent(id) {
    try {
      await Calendar.deleteEventAsync(id);
    } catch (error) {
      if (await isThere(id)) throw error;
    }
  },
};
