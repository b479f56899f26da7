import { followUpEventOf, syncFollowUpEvent } from '@/features/reminders';
import { type Fields, trimmedText } from '@/records/base/fields';
import { readLocalCustomersRaw } from '@/records/customers';
import {
  eventIdOf,
  getOfflineCalendarSyncMap,
  isCompleted,
  type Reminder,
  readReminders,
  silence,
  silenceFollowUp,
} from '@/records/reminders';

/** Updates the phone's calendar when an import changes or removes appointments that are in it. */

export const followUpOf = (customer: Fields) =>
  `${trimmedText(customer.follow_up_date)} ${trimmedText(customer.follow_up_time)}`;
export const momentOf = ({ appointment_date, appointment_time }: Reminder) =>
  `${appointment_date} ${appointment_time}`;

async function moveFollowUp(customer: Fields, eventId: string): Promise<void> {
  const isPlanned = customer.follow_up_date && customer.follow_up_time;
  const isMoved = isPlanned && (await syncFollowUpEvent(followUpEventOf(customer), eventId)).success;
  if (!isMoved) await silenceFollowUp(String(customer.id), eventId);
}

/** Called before an import. The returned function updates the calendar after it. Neither throws. */
export async function prepareCalendarUpdate(isNetwork: boolean): Promise<() => Promise<void>> {
  const events = await getOfflineCalendarSyncMap();
  const customers = (await readLocalCustomersRaw().catch(() => []))
    .map((customer) => ({
      customer,
      eventId: eventIdOf(events, customer.id) || trimmedText(customer.calendar_event_id),
    }))
    .filter(({ eventId }) => eventId);
  const own = isNetwork ? [] : await readReminders().catch((): Reminder[] => []);
  const reminders = own.filter(({ calendar_event_id }) => calendar_event_id);

  return async () => {
    // If the list can't be read, no customer counts as deleted.
    const list = customers.length > 0 ? await readLocalCustomersRaw().catch(() => null) : null;
    const present = new Map(list?.map((one) => [String(one.id), one]));
    for (const { customer, eventId } of list ? customers : []) {
      const now = present.get(String(customer.id));
      if (!now) await silenceFollowUp(customer.id, eventId);
      else if (followUpOf(now) !== followUpOf(customer)) await moveFollowUp(now, eventId);
    }
    const others = reminders.length > 0 ? await readReminders().catch(() => null) : null;
    const kept = new Map(others?.map((one) => [one.id, one]));
    for (const reminder of others ? reminders : []) {
      const now = kept.get(reminder.id);
      if (!now) await silence(reminder, { isGone: true });
      else if (isCompleted(now) || momentOf(now) !== momentOf(reminder)) await silence(reminder);
    }
  };
}
