import { OFFLINE, presentAccount } from '@/core/session/account';
import { notifications } from '@/platform/notifications';
import { isCustomerGone } from '@/records/customers';

import { forgetAllAgreed } from './agreedTimes';
import { clearCalendarSync, eventIdOf, getCalendarSyncMap } from './calendarSyncMap';
import { deleteEvent } from './eventMoments';
import { readOwnEvents } from './reminderEvents';
import { deleteLocalReminders, type Reminder, readReminders, updateLocalReminder } from './reminders';
import { getAppModeOr } from '@/core/session/connectionMode';

/**
 * A phone rings for its user's own open appointments. Here stands how it stops: notifications and
 * events of the phone's calendar end here alike, for screens, saves, deletions and wipes.
 */

/** The notification of a reminder in the phone's schedule. */
export const alarmId = (reminderId: string): string => `reminder_${reminderId}`;

/** Own is what the user has made, or what names nobody; offline everything is. */
export async function ownReminderTest(): Promise<(reminder: Reminder) => boolean> {
  const account = await presentAccount();
  if (account === OFFLINE) return () => true;
  return ({ created_by }) => !created_by || String(created_by) === account;
}

/** Its customer was deleted: of one that is there the backend tells the name. */
export const isOrphaned = async ({ customer_id, customer_name }: Reminder): Promise<boolean> =>
  Boolean(customer_id && !customer_name) &&
  (await getAppModeOr('offline')) === 'network' &&
  isCustomerGone(customer_id!).catch(() => false);

const note = (error: unknown) => console.warn('[reminders] 提醒未能移除:', error);

/** Never fails: an event that cannot be removed stays recorded, and stops nothing else. Answers whether it is gone. */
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

/** An appointment that was completed or deleted rings no more. `isGone`: nothing is left to be marked. */
export async function silence(
  { id, calendar_event_id }: Pick<Reminder, 'id' | 'calendar_event_id'>,
  { isGone = false } = {},
): Promise<void> {
  await notifications.cancel(alarmId(id)).catch(note);
  if (!calendar_event_id || !(await removeEvent(calendar_event_id)) || isGone) return;
  await updateLocalReminder(id, { calendar_event_id: '', calendar_sync_status: 'not_synced' }).catch(note);
}

/** A customer's next follow-up was settled, moved without an event, or is gone with its customer. */
export async function silenceFollowUp(customerId: string, olderEventId?: string | null): Promise<boolean> {
  const isRemoved = await removeEvent(eventIdOf(await getCalendarSyncMap(), customerId) || olderEventId);
  if (isRemoved) await clearCalendarSync(customerId);
  return isRemoved;
}

/** Before a phone forgets everybody: all that it keeps of the backend's follow-ups and reminders goes too. */
export async function removeAllEvents(): Promise<void> {
  for (const customerId of Object.keys(await getCalendarSyncMap())) await silenceFollowUp(customerId);
  for (const { calendar_event_id } of Object.values(await readOwnEvents()))
    await removeEvent(calendar_event_id);
  await forgetAllAgreed();
}

/** The user's own reminders go with a deleted customer; others' stay, and do not ring here. */
export async function deleteRemindersOf(customerIds: readonly string[]): Promise<void> {
  const gone = new Set(customerIds);
  const isOwn = await ownReminderTest();
  const own = (await readReminders()).filter(
    (reminder) => gone.has(String(reminder.customer_id)) && isOwn(reminder),
  );
  // The customer is gone: also a reminder that the backend refuses to delete must not ring any more.
  for (const reminder of own) await silence(reminder, { isGone: true });
  await deleteLocalReminders(own.map(({ id }) => id));
}
