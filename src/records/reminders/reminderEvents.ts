import { currentAccount, type Owned } from '@/core/session/account';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { definedFields, lookUp } from '@/records/base/fields';

import type { Reminder } from './reminderTypes';

/**
 * The calendar events of the backend's reminders, by reminder id. They are stored here because each belongs to
 * a single phone.
 */
type CalendarFields = Partial<Pick<Reminder, 'calendar_event_id' | 'calendar_sync_status'>>;

/**
 * Includes the account that created the event: a colleague who doesn't see the reminder can't tell whether it
 * was deleted.
 */
type OwnEvent = CalendarFields & Owned;

const stored = jsonRecord<Record<string, OwnEvent>>('reminder_calendar_events_v1', {
  unreadableIsEmpty: true,
});

export async function withOwnEvents(reminders: readonly Reminder[]): Promise<Reminder[]> {
  const events = await stored.read();
  return reminders.map((reminder) => {
    const { account: _, ...event } = lookUp(events, reminder.id) ?? {};
    return { ...reminder, ...event };
  });
}

/** Returns all of them, by reminder id. */
export const readOwnEvents = stored.read;

/** Stores the calendar fields among the changes. Returns whether there were any. */
export async function keepOwnEvent(id: string, changes: CalendarFields): Promise<boolean> {
  const { calendar_event_id, calendar_sync_status } = changes;
  const given = definedFields({ calendar_event_id, calendar_sync_status });
  if (Object.keys(given).length === 0) return false;
  const account = await currentAccount();
  await stored.change((events) => ({ ...events, [id]: { ...lookUp(events, id), ...given, account } }));
  return true;
}

/** Removes a reminder's entry. Never fails, since nothing reads an entry that remains. */
export async function forgetOwnEvent(id: string): Promise<void> {
  await stored.change(({ [id]: _, ...others }) => others).catch(() => undefined);
}
