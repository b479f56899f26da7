export interface DeviceCalendar {
  id: string;
  title: string;
  allowsModifications: boolean;
  /** "alert", "default", "email", …; empty when the calendar doesn't say. */
  allowedAlarms: string[];
}

export interface CalendarEvent {
  title: string;
  notes: string;
  location: string;
  startAt: Date;
  endAt: Date;
  /** A name like "Asia/Shanghai". */
  timeZone: string;
  /** Times of the alarms, in minutes before the start. */
  alarms: number[];
}

type EventTexts = Pick<CalendarEvent, 'title' | 'notes' | 'location'>;

/** The phone's calendars. Everything except the two permission functions needs the permission. */
export interface CalendarAccess {
  hasPermission(): Promise<boolean>;
  askPermission(): Promise<boolean>;
  calendars(): Promise<DeviceCalendar[]>;
  /** Returns the id of the new event. */
  createEvent(calendarId: string, event: CalendarEvent): Promise<string>;
  updateEvent(id: string, event: CalendarEvent): Promise<void>;
  /** Returns all events that begin and end within this period. */
  eventsWithin(from: Date, until: Date): Promise<{ id: string; title: string }[]>;
  /** Moves an event with its length and alarms. Like the next two, does nothing if it no longer exists. */
  moveEvent(id: string, startAt: Date): Promise<void>;
  rewordEvent(id: string, reword: (texts: EventTexts) => Partial<EventTexts>): Promise<void>;
  deleteEvent(id: string): Promise<void>;
}
