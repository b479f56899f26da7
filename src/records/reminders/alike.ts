import { presentId } from '@/records/queue';

import { isCompleted, type NewReminder, type Reminder, readReminders } from './reminders';
import { ownReminderTest } from './ringing';

type Appointment = NewReminder | Reminder;

export const textOf = ({ content, note }: Appointment): string => content || note || '';

/** Tells whether two reminders of a customer are for the same appointment. */
export const isAlike = (one: Appointment, other: Appointment): boolean =>
  one.appointment_date === other.appointment_date &&
  one.appointment_time === other.appointment_time &&
  textOf(one) === textOf(other);

/**
 * Returns the reminder that was stored by an attempt to add this one, perhaps still without its note. Returns null
 * if there is none.
 */
export async function findAttempted(reminder: NewReminder): Promise<Reminder | null> {
  const isOwn = await ownReminderTest();
  const customerId = presentId(reminder.customer_id ?? '');
  const isAttempted = (one: Reminder) =>
    one.customer_id === customerId && isAlike(one, reminder) && (!one.note || one.note === reminder.note);
  const open = (await readReminders()).filter((one) => !isCompleted(one) && isOwn(one));
  return open.find(isAttempted) ?? null;
}
