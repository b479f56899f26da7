import { getAppModeOr } from '@/core/session/connectionMode';
import { calendar } from '@/platform/calendar';

import { isAlike, textOf } from './alike';
import { eventIdOf, getCalendarSyncMap, moveCalendarSync } from './calendarSyncMap';
import {
  addLocalReminder,
  deleteLocalReminder,
  isCompleted,
  moveRemindersOnPhone,
  type Reminder,
  readReminders,
  updateLocalReminder,
} from './reminders';
import { ownReminderTest, silence, silenceFollowUp } from './ringing';

/** Moves appointments to the customer that is kept when two are merged. */

interface NamedCustomer {
  id: string;
  name: string;
}

/** Replaces the customer's name in the text of an event, where it is at the end of a line. */
const renamed = (from: string, to: string) => (text: string) =>
  text
    .split('\n')
    .map((line) =>
      ['：', ' - '].some((mark) => line.endsWith(mark + from))
        ? line.slice(0, line.length - from.length) + to
        : line,
    )
    .join('\n');

/**
 * Replaces the customer's name in a calendar event. Never fails: the event still reminds the user under the old
 * name.
 */
async function renameEvent(eventId: string | null | undefined, from: string | null | undefined, to: string) {
  if (!eventId || !from || !to || from === to) return;
  const rename = renamed(from, to);
  await calendar
    .rewordEvent(eventId, ({ title, notes }) => ({ title: rename(title), notes: rename(notes) }))
    .catch((error: unknown) => console.warn('[reminders] 日历事件未能改名:', error));
}

/** Moves the calendar event from one reminder to the other, unless that already has its own. */
async function handEventOver(from: Reminder, to: Reminder): Promise<void> {
  const { calendar_event_id } = from;
  if (!calendar_event_id) return;
  if (to.calendar_event_id && to.calendar_event_id !== calendar_event_id) return silence(from);
  await updateLocalReminder(to.id, { calendar_event_id, calendar_sync_status: 'synced' });
  await updateLocalReminder(from.id, { calendar_event_id: '', calendar_sync_status: 'not_synced' });
}

/**
 * Creates the user's own open reminders again for the kept customer and deletes the old ones, since the
 * backend can't assign a reminder to another customer. Reminders that the kept customer already has, from an
 * interrupted attempt or because they were entered twice, aren't created again.
 */
async function remakeReminders(fromId: string, kept: NamedCustomer): Promise<void> {
  const isOwn = await ownReminderTest();
  const open = (await readReminders()).filter((reminder) => !isCompleted(reminder) && isOwn(reminder));
  const of = (id: string) => open.filter(({ customer_id }) => String(customer_id) === id);
  const [moving, present] = [of(fromId), of(kept.id)];
  for (const reminder of moving) {
    const { note, calendar_event_id: _, ...fields } = reminder;
    const place = present.findIndex((one) => isAlike(one, reminder));
    const copy =
      place >= 0
        ? present.splice(place, 1)[0]!
        : await addLocalReminder({
            ...fields,
            content: textOf(reminder),
            customer_id: kept.id,
            customer_name: kept.name,
          });
    if (note && !copy.note) await updateLocalReminder(copy.id, { note });
    await renameEvent(reminder.calendar_event_id, reminder.customer_name, kept.name);
    await handEventOver(reminder, copy);
  }
  for (const { id } of moving) {
    await deleteLocalReminder(id);
    await silence({ id, calendar_event_id: null }, { isGone: true });
  }
}

/**
 * Throws when some reminders couldn't be moved; calling it again continues. Reminders of colleagues on the
 * backend aren't moved.
 */
export async function moveReminders(fromId: string, kept: NamedCustomer): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') return remakeReminders(fromId, kept);
  for (const { calendar_event_id, customer_name } of await moveRemindersOnPhone(fromId, kept))
    await renameEvent(calendar_event_id, customer_name, kept.name);
}

/**
 * After the kept customer took over the other's follow-up, moves its calendar event as well, replacing the kept
 * customer's own.
 */
export async function moveFollowUpEvent(from: NamedCustomer, kept: NamedCustomer): Promise<void> {
  const eventId = eventIdOf(await getCalendarSyncMap(), from.id);
  if (!eventId || !(await silenceFollowUp(kept.id))) return;
  await renameEvent(eventId, from.name, kept.name);
  await moveCalendarSync(from.id, kept.id);
}
