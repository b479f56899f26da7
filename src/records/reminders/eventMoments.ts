import { dateKeyToLocal, toLocalDateKey, twoDigits } from '@/core/lib/dateKeys';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { calendar } from '@/platform/calendar';

/**
 * For which day and time the app has written an event of the phone's calendar, by the event's id: it is moved only when
 * its appointment has others by now. Where its user has dragged it, it stays. An event that another record takes over
 * keeps its moment.
 */
const stored = jsonRecord<Record<string, string>>('calendar_event_moments_v1', { unreadableIsEmpty: true });

export const readEventMoments = stored.read;

const DEFAULT_HOUR = 9;

/** When an appointment begins in the calendar; null for a day that there is not. Midnight stands for no time. */
export function eventStart(day: string, time: string | null | undefined): Date | null {
  const start = dateKeyToLocal(day);
  if (!start || toLocalDateKey(start) !== day.trim()) return null;
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec((time ?? '').trim())?.map(Number) ?? [];
  const isTime = hour! < 24 && minute! < 60 && hour! + minute! > 0;
  start.setHours(isTime ? hour! : DEFAULT_HOUR, isTime ? minute! : 0, 0, 0);
  return start;
}

/** The same whatever zone the phone is in later. */
export const momentText = (start: Date): string =>
  `${toLocalDateKey(start)} ${twoDigits(start.getHours())}:${twoDigits(start.getMinutes())}`;

/** To be called for every event that was written. Never fails: without it the next start takes the appointment's moment. */
export async function noteEventMoment(eventId: string, start: Date): Promise<void> {
  await stored.change((all) => ({ ...all, [eventId]: momentText(start) })).catch(() => undefined);
}

/** Fails while the event is still there. */
export async function deleteEvent(eventId: string): Promise<void> {
  await calendar.deleteEvent(eventId);
  await stored
    .change((all) => {
      const { [eventId]: moment, ...others } = all;
      return moment === undefined ? all : others;
    })
    .catch(() => undefined);
}
