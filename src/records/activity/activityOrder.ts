import { type Fields, firstTruthy } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import { isDraftStatus } from '@/records/customers';

/** Sorts lists so that the records worked on last are at the top. */

/** Returns 0 for a missing or unreadable time. */
const moment = (value: unknown): number => timeOf(value) || 0;

const updated = (record: Fields): number =>
  moment(firstTruthy(record, 'updated_at', 'updatedAt', 'lastSavedAt'));

export function isDraftCustomer(customer: Fields | null | undefined): boolean {
  if (!customer) return false;
  return customer.isDraft === true || isDraftStatus(customer.status);
}

export const customerActivityTime = (customer: Fields): number =>
  Math.max(moment(customer.last_visit_at), updated(customer));

export const outcallActivityTime = (lead: Fields): number =>
  Math.max(moment(lead.last_contact_time), updated(lead));

/** Sorts by several keys, greatest first. Each record's keys are calculated once, not at every comparison. */
function sortedBy<Item>(
  list: readonly Item[] | null | undefined,
  keysOf: (item: Item) => readonly number[],
): Item[] {
  return (list ?? [])
    .map((item) => ({ item, keys: keysOf(item) }))
    .sort((a, b) => {
      let at = 0;
      while (at < a.keys.length - 1 && a.keys[at] === b.keys[at]) at++;
      return b.keys[at]! - a.keys[at]!;
    })
    .map(({ item }) => item);
}

/** Returns a new list: drafts first, then by latest activity, then by latest creation. */
export const sortCustomersByActivity = <Item extends Fields>(
  customers: readonly Item[] | null | undefined,
): Item[] =>
  sortedBy(customers, (customer) => [
    Number(isDraftCustomer(customer)),
    customerActivityTime(customer),
    moment(firstTruthy(customer, 'created_at', 'createdAt')),
  ]);

export default sortCustomersByActivity;

/** Returns a new list, sorted by latest activity, then by latest creation. */
export const sortOutcallCustomersByActivity = <Item extends Fields>(
  leads: readonly Item[] | null | undefined,
): Item[] => sortedBy(leads, (lead) => [outcallActivityTime(lead), moment(lead.created_at)]);
