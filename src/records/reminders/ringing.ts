import { inTurn } from '@/core/lib/async';
import { currentAccount, OFFLINE } from '@/core/session/account';
import { notifications } from '@/platform/notifications';
import { isCustomerGone } from '@/records/customers';

import { forgetArrangedTimes } from './arrangedTimes';
import { clearCalendarSync, eventIdOf, getCalendarSyncMap } from './calendarSyncMap';
import { deleteEvent } from './eventMoments';
import { readOwnEvents } from './reminderEvents';
import { deleteLocalReminders, type Reminder, readReminders, updateLocalReminder } from './reminders';
import { getAppModeOr } from '@/core/session/connectionMode';

/**
 * A phone only rings for its user's own open appointments. This module cancels notifications and removes
 * calendar events, for screens, saves, deletions and wipes.
 */

/** Returns the id of a reminder's notification. */
export const alarmId = (reminderId: string): string => `reminder_${reminderId}`;

/**
 * Runs changes to the scheduled notifications one after another: rescheduling must not bring back what was
 * cancelled while it read the reminders.
 */
export const inScheduleTurn = <Result>(work: () => Promise<Result>) => inTurn('reminder notifications', work);

/**
 * Returns a test for the user's own reminders: those the user created or that name nobody. Offline, all are.
 */
export async function ownReminderTest(): Promise<(reminder: Reminder) => boolean> {
  const account = await currentAccount();
  if (account === OFFLINE) return () => true;
  return ({ created_by }) => !created_by || String(created_by) === account;
}

/**
 * Returns whether the reminder's customer was deleted. For an existing customer, the backend includes the
 * name.
 */
export const isOrphaned = async ({ customer_id, customer_name }: Reminder): Promise<boolean> =>
  Boolean(customer_id && !customer_name) &&
  (await getAppModeOr('offline')) === 'network' &&
  isCustomerGone(customer_id!).catch(() => false);

const note = (error: unknown) => console.warn('[reminders] 提醒未能移除:', error);

/** Returns whether the event is gone. Never fails; an event that can't be removed stays recorded. */
export async function removeEvent(eventId: string | null | undefined): Promise<boolean> {
  if (!eventId) return true;
  return deleteEvent(eventId).then(
    () => true,
    (error: unknown) => {
      note(error);
      return false;
    },
  );
}

/**
 * Stops the notification and removes the calendar event of a completed or deleted appointment. `isGone`: the
 * reminder no longer exists and isn't updated.
 */
export async function silence(
  { id, calendar_event_id }: Pick<Reminder, 'id' | 'calendar_event_id'>,
  { isGone = false } = {},
): Promise<void> {
  const cancel = () => notifications.cancel(alarmId(id)).catch(note);
  await cancel();
  // A rescheduling in progress may set the alarm again, so it is cancelled once more afterwards.
  void inScheduleTurn(cancel);
  if (!calendar_event_id || !(await removeEvent(calendar_event_id)) || isGone) return;
  await updateLocalReminder(id, { calendar_event_id: '', calendar_sync_status: 'not_synced' }).catch(note);
}

/**
 * Removes the calendar event of a follow-up that was settled, moved without an event, or deleted with its
 * customer. Returns whether it is gone.
 */
export async function silenceFollowUp(customerId: string, olderEventId?: string | null): Promise<boolean> {
  const isRemoved = await removeEvent(eventIdOf(await getCalendarSyncMap(), customerId) || olderEventId);
  if (isRemoved) await clearCalendarSync(customerId);
  return isRemoved;
}

/**
 * Removes the calendar events of all follow-ups and reminders, and the times at which follow-ups were
 * arranged, when the phone is wiped.
 */
export async function removeAllEvents(): Promise<void> {
  for (const customerId of Object.keys(await getCalendarSyncMap())) await silenceFollowUp(customerId);
  for (const { calendar_event_id } of Object.values(await readOwnEvents()))
    await removeEvent(calendar_event_id);
  await forgetArrangedTimes();
}

/**
 * Deletes the user's own reminders of deleted customers. Those of colleagues stay; they don't ring on this
 * phone.
 */
export async function deleteRemindersOf(customerIds: readonly string[]): Promise<void> {
  const gone = new Set(customerIds);
  const isOwn = await ownReminderTest();
  const own = (await readReminders()).filter(
    (reminder) => gone.has(String(reminder.customer_id)) && isOwn(reminder),
  );
  // Even a reminder that the backend refuses to delete must not ring any more.
  for (const reminder of own) await silence(reminder, { isGone: true });
  await deleteLocalReminders(own.map(({ id }) => id));
}
