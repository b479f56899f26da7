import { dateKeyToLocal, toLocalDateKey, twoDigits } from '@/core/lib/dateKeys';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { calendar } from '@/platform/calendar';

/**
 * The day and time for which the app wrote each calendar event, by event id. An event is only moved when its
 * appointment has changed since, so that one moved by the user stays there. An event handed to another record
 * keeps its entry.
 */
const stored = jsonRecord<Record<string, string>>('calendar_event_moments_v1', { unreadableIsEmpty: true });

export const readEventMoments = stored.read;

const DEFAULT_HOUR = 9;

/**
 * Returns when an appointment begins in the calendar, or null for an invalid day. Midnight means that no time
 * was given.
 */
export function eventStart(day: string, time: string | null | undefined): Date | null {
  const start = dateKeyToLocal(day);
  if (!start || toLocalDateKey(start) !== day.trim()) return null;
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec((time ?? '').trim())?.map(Number) ?? [];
  const isTime = hour! < 24 && minute! < 60 && hour! + minute! > 0;
  start.setHours(isTime ? hour! : DEFAULT_HOUR, isTime ? minute! : 0, 0, 0);
  return start;
}

/** Returns a text that doesn't change with the phone's time zone. */
export const momentText = (start: Date): string =>
  `${toLocalDateKey(start)} ${twoDigits(start.getHours())}:${twoDigits(start.getMinutes())}`;

/**
 * Stores the time of a calendar event. Call this for every event that was written. Never fails; without an
 * entry, the next start stores the appointment's time.
 */
export async function noteEventMoment(eventId: string, start: Date): Promise<void> {
  await stored.change((all) => ({ ...all, [eventId]: momentText(start) })).catch(() => undefined);
}

/** Throws when the event couldn't be deleted. */
export async function deleteEvent(eventId: string): Promise<void> {
  await calendar.deleteEvent(eventId);
  await stored
    .change((all) => {
      const { [eventId]: moment, ...others } = all;
      return moment === undefined ? all : others;
    })
    .catch(() => undefined);
}
