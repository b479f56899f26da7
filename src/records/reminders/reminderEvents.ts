import { type Owned, presentAccount } from '@/core/session/account';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { givenFields, lookUp } from '@/records/base/fields';

import type { Reminder } from './reminderTypes';

/** A calendar event belongs to one phone: for the backend's reminders it is kept here, by the reminder's id. */
type CalendarFields = Partial<Pick<Reminder, 'calendar_event_id' | 'calendar_sync_status'>>;

/** With the account that has put it there: a colleague who doesn't see the reminder can't tell that it is gone. */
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

/** All that are kept here, by reminder. */
export const readOwnEvents = stored.read;

/** Answers whether the changes say anything of the calendar. */
export async function keepOwnEvent(id: string, changes: CalendarFields): Promise<boolean> {
  const { calendar_event_id, calendar_sync_status } = changes;
  const given = givenFields({ calendar_event_id, calendar_sync_status });
  if (Object.keys(given).length === 0) return false;
  const account = await presentAccount();
  await stored.change((events) => ({ ...events, [id]: { ...lookUp(events, id), ...given, account } }));
  return true;
}

/** Never fails: an entry that stays is read by nobody. */
export async function forgetOwnEvent(id: string): Promise<void> {
  await stored.change(({ [id]: _, ...others }) => others).catch(() => undefined);
}
