import { getAppMode } from '@/core/session/connectionMode';
import type { Customer } from '@/records/base/types';
import { isUnsentId } from '@/records/customers';
import { boundNameOf } from '@/records/photos';
import { followUpTime, moveFollowUpEvent, moveReminders } from '@/records/reminders';

/** Reminders and the next follow-up of a customer that goes into another one. */

/** A draft, or a customer that was never sent, has none: the backend keeps the reminders, and doesn't know it. */
const hasReminders = async ({ id }: Customer): Promise<boolean> =>
  (await getAppMode()) === 'offline' || !isUnsentId(id);

const dayOf = ({ follow_up_date }: Customer): string => String(follow_up_date || '').slice(0, 10);
const momentOf = (customer: Customer): string =>
  dayOf(customer) && `${dayOf(customer)} ${followUpTime(customer)}`;

const named = (customer: Customer) => ({ id: customer.id, name: boundNameOf(customer) });

/** `kept` as it is with all that it has `gained`. Fails when something could not be moved; a second try goes on. */
export async function moveAppointments(dropped: Customer, kept: Customer) {
  if (await hasReminders(dropped)) await moveReminders(dropped.id, named(kept));
  if (momentOf(kept) === momentOf(dropped)) await moveFollowUpEvent(named(dropped), named(kept));
}
