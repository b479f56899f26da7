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
  /** Minutes before the start. */
  alarms: number[];
}

/** What an event tells. */
type EventTexts = Pick<CalendarEvent, 'title' | 'notes' | 'location'>;

/** The phone's own calendars. All but the two questions for the permission need it. */
export interface CalendarAccess {
  hasPermission(): Promise<boolean>;
  askPermission(): Promise<boolean>;
  calendars(): Promise<DeviceCalendar[]>;
  /** Answers the id of the new event. */
  createEvent(calendarId: string, event: CalendarEvent): Promise<string>;
  updateEvent(id: string, event: CalendarEvent): Promise<void>;
  /** All that begin and end within the time. */
  eventsWithin(from: Date, until: Date): Promise<{ id: string; title: string }[]>;
  /** With its length and alarms. What isn't there any more is no failure, as in the next two. */
  moveEvent(id: string, startAt: Date): Promise<void>;
  rewordEvent(id: string, reword: (texts: EventTexts) => Partial<EventTexts>): Promise<void>;
  deleteEvent(id: string): Promise<void>;
}
