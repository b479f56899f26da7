import { getAppMode } from '@/core/session/connectionMode';
import { dayIn } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import { isUnsentId } from '@/records/customers';
import { boundNameOf } from '@/records/photos';
import { followUpTime, moveFollowUpEvent, moveReminders } from '@/records/reminders';

/** Moves the reminders and the next follow-up of a merged customer to the one that is kept. */

/**
 * Returns whether a customer can have reminders. In the network edition the backend stores these, and it
 * doesn't know drafts and customers that were never sent.
 */
const hasReminders = async ({ id }: Customer): Promise<boolean> =>
  (await getAppMode()) === 'offline' || !isUnsentId(id);

const momentOf = (customer: Customer): string => {
  const day = dayIn(customer.follow_up_date);
  return day && `${day} ${followUpTime(customer)}`;
};

const named = (customer: Customer) => ({ id: customer.id, name: boundNameOf(customer) });

/**
 * `kept` must already include the merged values. Throws when something couldn't be moved; calling it again
 * continues.
 */
export async function moveAppointments(dropped: Customer, kept: Customer) {
  if (await hasReminders(dropped)) await moveReminders(dropped.id, named(kept));
  if (momentOf(kept) === momentOf(dropped)) await moveFollowUpEvent(named(dropped), named(kept));
}
