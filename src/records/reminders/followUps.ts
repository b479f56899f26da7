import { addDaysLocal, todayKey, toLocalDateKey } from '@/core/lib/dateKeys';
import { grouped } from '@/core/lib/groups';
import { firstTruthy, trimmedText } from '@/records/base/fields';
import { dayIn, stampOf } from '@/records/base/times';
import type { Customer, Visit } from '@/records/base/types';
import {
  getLocalCustomer,
  readCustomerVisits,
  visitDateOf,
  visitMoment,
  visitView,
} from '@/records/customers';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { readArrangedTimes } from './arrangedTimes';
import { isCompleted, type Reminder, readReminders } from './reminders';

/** Returns the time of a customer's next follow-up, 10:00 by default. */
export const followUpTime = ({ follow_up_time }: Customer): string => follow_up_time || '10:00';

/**
 * Returns whether a visit settles the follow-up planned for a day. A visit on that day that itself planned
 * the follow-up doesn't, nor does one in the future, which is a typing error.
 */
export function settlesFollowUp(visit: Visit, day: string): boolean {
  const visited = visitView(visit).day;
  return (visited > day || (visited === day && !hasPlanned(visit, day))) && visited <= todayKey();
}

const hasPlanned = (visit: Visit, day: string): boolean =>
  dayIn(visit.nextVisitDate || visit.next_visit_date) === day;

/**
 * A form may suggest the follow-up while saving the visit that settles it. The visit is then a few seconds
 * older.
 */
const SAVING_MS = 15_000;

type FollowUpState = 'open' | 'settled' | null;

/**
 * Returns a function that tells whether a customer's next follow-up is open or settled; null when none is
 * planned. It is settled by a visit on its day or later, or manually, which leaves a completed reminder for
 * that day. The visit that planned it for the same day doesn't count, nor does anything before it was arranged.
 */
export async function followUpStates(
  visits: readonly Visit[],
  reminders: readonly Reminder[],
): Promise<(customer: Customer) => FollowUpState> {
  const arrangedAt = await readArrangedTimes();
  const visitsOf = grouped(visits, ({ customer_id, customerId }) => String(customer_id || customerId));
  const completedOf = grouped(reminders.filter(isCompleted), ({ customer_id }) => customer_id);

  const isSettled = (customer: Customer, day: string): boolean => {
    // Parsing dates is slow and most visits are years old, so these are skipped. A timestamp may contain the
    // previous day.
    const eve = toLocalDateKey(addDaysLocal(day, -1));
    const id = String(customer.id);
    const own = visitsOf.get(id) ?? [];
    const recent = own.filter((visit) => visitDateOf(visit) >= eve);
    const planning = own.filter((visit) => hasPlanned(visit, day));
    const plannedAt = Math.max(arrangedAt(customer) - SAVING_MS, ...planning.map(visitMoment));
    return (
      recent.some((visit) => settlesFollowUp(visit, day) && visitMoment(visit) >= plannedAt) ||
      (completedOf.get(id) ?? []).some(
        ({ appointment_date, updated_at, created_at }) =>
          dayIn(appointment_date) === day && !(stampOf(updated_at || created_at) < plannedAt),
      )
    );
  };

  return (customer) => {
    const day = dayIn(customer.follow_up_date);
    const status = trimmedText(firstTruthy(customer, 'customer_status', 'formStatus', 'status'));
    if (!day || !shouldShowFollowUpSchedule(status)) return null;
    return isSettled(customer, day) ? 'settled' : 'open';
  };
}

/** Returns the state for one stored customer. Throws when its visits can't be read. */
export async function readFollowUpState(customerId: string): Promise<FollowUpState> {
  const [customer, visits, reminders] = await Promise.all([
    getLocalCustomer(customerId),
    readCustomerVisits(customerId),
    readReminders(),
  ]);
  return customer && (await followUpStates(visits, reminders))(customer);
}
