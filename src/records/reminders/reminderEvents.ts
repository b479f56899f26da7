import { jsonRecord } from '@/core/storage/jsonEntry';
import { givenFields, lookUp } from '@/records/base/fields';

import type { Reminder } from './reminderTypes';

/** A calendar event belongs to one phone: for the backend's reminders it is kept here, by the reminder's id. */
type CalendarFields = Partial<Pick<Reminder, 'calendar_event_id' | 'calendar_sync_status'>>;

const stored = jsonRecord<Record<string, CalendarFields>>('reminder_calendar_events_v1', {
  unreadableIsEmpty: true,
});

export async function withOwnEvents(reminders: readonly Reminder[]): Promise<Reminder[]> {
  const events = await stored.read();
  return reminders.map((reminder) => ({ ...reminder, ...lookUp(events, reminder.id) }));
}

/** The numbers of all events that are kept here. */
export const readOwnEvents = async (): Promise<string[]> =>
  Object.values(await stored.read()).flatMap(({ calendar_event_id }) => calendar_event_id || []);

/** Answers whether the changes say anything of the calendar. */
export async function keepOwnEvent(id: string, changes: CalendarFields): Promise<boolean> {
  const { calendar_event_id, calendar_sync_status } = changes;
  const given = givenFields({ calendar_event_id, calendar_sync_status });
  if (Object.keys(given).length === 0) return false;
  await stored.change((events) => ({ ...events, [id]: { ...lookUp(events, id), ...given } }));
  return true;
}

/** Never fails: an entry that stays is read by nobody. */
export async function forgetOwnEvent(id: string): Promise<void> {
  await stored.change(({ [id]: _, ...others }) => others).catch(() => undefined);
}
