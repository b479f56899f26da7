import { addDaysLocal, todayKey, toLocalDateKey } from '@/core/lib/dateKeys';
import { grouped } from '@/core/lib/groups';
import { firstFilled, trimmedText } from '@/records/base/fields';
import { stampOf } from '@/records/base/times';
import type { Customer, Visit } from '@/records/base/types';
import {
  getLocalCustomer,
  readCustomerVisits,
  visitDateOf,
  visitMoment,
  visitView,
} from '@/records/customers';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { readAgreedTimes } from './agreedTimes';
import { isCompleted, type Reminder, readReminders } from './reminders';

const dayIn = (text: unknown): string => String(text || '').slice(0, 10);

/** The time of a customer's next follow-up. */
export const followUpTime = ({ follow_up_time }: Customer): string => follow_up_time || '10:00';

/**
 * Whether a visit settles what was planned for the day: not when it has planned that itself, for its own day, nor while it
 * is still to come, as by a slip of the date.
 */
export function settles(visit: Visit, day: string): boolean {
  const visited = visitView(visit).day;
  return (visited > day || (visited === day && !hasPlanned(visit, day))) && visited <= todayKey();
}

const hasPlanned = (visit: Visit, day: string): boolean =>
  dayIn(visit.nextVisitDate || visit.next_visit_date) === day;

/** A form may suggest the follow-up in the save that notes a visit: some seconds older, the visit settles it all the same. */
const SAVING_MS = 15_000;

type FollowUpState = 'open' | 'settled' | null;

/**
 * Tells how the next follow-up of a customer stands; null when none is planned. It is settled by an entry of the
 * customer's history on its day or later, or by hand, which leaves a completed reminder of its day. The visit that planned
 * it for its own day does not settle it, nor does what came before it was agreed on.
 */
export async function followUpStates(
  visits: readonly Visit[],
  reminders: readonly Reminder[],
): Promise<(customer: Customer) => FollowUpState> {
  const agreedAt = await readAgreedTimes();
  const visitsOf = grouped(visits, ({ customer_id, customerId }) => String(customer_id || customerId));
  const completedOf = grouped(reminders.filter(isCompleted), ({ customer_id }) => customer_id);

  const isSettled = (customer: Customer, day: string): boolean => {
    // Reading a date takes long, and most are years old. A time stamp may name the day before.
    const eve = toLocalDateKey(addDaysLocal(day, -1));
    const id = String(customer.id);
    const own = visitsOf.get(id) ?? [];
    const all = own.filter((visit) => visitDateOf(visit) >= eve);
    const planning = own.filter((visit) => hasPlanned(visit, day));
    const plannedAt = Math.max(agreedAt(customer) - SAVING_MS, ...planning.map(visitMoment));
    return (
      all.some((visit) => settles(visit, day) && visitMoment(visit) >= plannedAt) ||
      (completedOf.get(id) ?? []).some(
        ({ appointment_date, updated_at, created_at }) =>
          dayIn(appointment_date) === day && !(stampOf(updated_at || created_at) < plannedAt),
      )
    );
  };

  return (customer) => {
    const day = dayIn(customer.follow_up_date);
    const status = trimmedText(firstFilled(customer, 'customer_status', 'formStatus', 'status'));
    if (!day || !shouldShowFollowUpSchedule(status)) return null;
    return isSettled(customer, day) ? 'settled' : 'open';
  };
}

/** The same of one customer as it is stored. Fails where its history cannot be read. */
export async function readFollowUpState(customerId: string): Promise<FollowUpState> {
  const [customer, visits, reminders] = await Promise.all([
    getLocalCustomer(customerId),
    readCustomerVisits(customerId),
    readReminders(),
  ]);
  return customer && (await followUpStates(visits, reminders))(customer);
}
