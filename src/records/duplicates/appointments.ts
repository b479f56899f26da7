import type { Customer, CustomerFields } from '@/records/base/types';
import { isOffline, isUnsentId, readAllVisitsCached } from '@/records/customers';
import { boundNameOf } from '@/records/photos';
import {
  followUpStates,
  followUpTime,
  isCompleted,
  moveFollowUpEvent,
  moveReminders,
  readReminders,
} from '@/records/reminders';

/** What was agreed with a customer that goes into another one. */

/** What the backend doesn't know has no reminders there. */
const hasReminders = async ({ id }: Customer): Promise<boolean> => (await isOffline()) || !isUnsentId(id);

const dayOf = ({ follow_up_date }: Customer): string => String(follow_up_date || '').slice(0, 10);
const momentOf = (customer: Customer): string =>
  dayOf(customer) && `${dayOf(customer)} ${followUpTime(customer)}`;

const named = (customer: Customer) => ({ id: customer.id, name: boundNameOf(customer) });

/**
 * The gained fields without a follow-up that was completed by hand: what tells so is a reminder, which the backend leaves
 * with the customer that goes. To be asked once the visits have moved.
 */
export async function withoutCompleted(
  gained: CustomerFields,
  kept: Customer,
  dropped: Customer,
): Promise<CustomerFields> {
  const isGained = gained.follow_up_date && gained.follow_up_date === dropped.follow_up_date;
  if (!isGained || (await isOffline()) || !(await hasReminders(dropped))) return gained;
  const reminders = await readReminders();
  const isLeft = (one: (typeof reminders)[number]) =>
    isCompleted(one) &&
    String(one.customer_id) === dropped.id &&
    one.appointment_date.slice(0, 10) === dayOf(dropped);
  if (!reminders.some(isLeft)) return gained;
  const visits = (await readAllVisitsCached())
    .filter(({ customer_id, customerId }) => (customer_id || customerId) === kept.id)
    .map((visit) => ({ ...visit, customer_id: dropped.id }));
  const stateBy = async (some: typeof reminders) => (await followUpStates(visits, some))(dropped);
  if ((await stateBy(reminders)) === (await stateBy(reminders.filter((one) => !isLeft(one))))) return gained;
  const { follow_up_date: _day, follow_up_time: _time, ...others } = gained;
  return others;
}

/** `kept` as it is with all that it has `gained`. Fails when something could not be moved; a second try goes on. */
export async function moveAppointments(dropped: Customer, kept: Customer) {
  if (await hasReminders(dropped)) await moveReminders(dropped.id, named(kept));
  if (momentOf(kept) === momentOf(dropped)) await moveFollowUpEvent(named(dropped), named(kept));
}
