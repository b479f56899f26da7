import { makeId } from '@/core/lib/ids';
import { underAllNames } from '@/records/base/customerFields';
import { definedFields } from '@/records/base/fields';
import { timesAfterChange } from '@/records/base/fieldTimes';
import { refuseSealedChanges } from '@/records/base/sealedText';
import type { Customer, CustomerFields } from '@/records/base/types';

import { laterTime } from '../visitRules/visitTime';
import { changeLocalCustomers } from './storedList';
import { markedUnfinished } from './unfinishedVisits';
import { removeVisitListsOf, removeVisitRowsOf } from './visitStores';

/** Changes customers in the phone's list, by id. */

const now = () => new Date().toISOString();

export const newOnPhone = (fields: CustomerFields, time = now()): Customer => ({
  ...fields,
  id: makeId('local', 9),
  createdAt: time,
  updatedAt: time,
});

export async function addOnPhone(customers: readonly CustomerFields[]): Promise<Customer[]> {
  const time = now();
  const added = customers.map((fields) => newOnPhone(fields, time));
  await changeLocalCustomers((list) => [...list, ...added]);
  return added.map((customer) => ({ ...customer }));
}

/**
 * Applies changes to a customer. `last_visit_at` only moves forward: each saved visit sends its own date, even
 * if it isn't the latest.
 */
export function patched(customer: Customer, patch: CustomerFields): Customer {
  const changes: CustomerFields = underAllNames(customer, definedFields(patch));
  refuseSealedChanges(customer, changes);
  if ('last_visit_at' in changes) {
    changes.last_visit_at = laterTime(customer.last_visit_at, changes.last_visit_at);
  }
  const field_times = timesAfterChange(customer, Object.keys(changes));
  return { ...customer, ...changes, id: customer.id, updatedAt: now(), field_times };
}

/**
 * Changes customers on the phone in one write. Returns those that were found, with their changes. The fields
 * count as changed by the user now; for other changes, such as a position that was looked up, use
 * `changeLocalCustomers`. `finish` can adjust each customer in the same write.
 */
export async function patchCustomersOnPhone(
  patches: ReadonlyMap<string, CustomerFields>,
  finish = (customer: Customer): Customer => customer,
): Promise<Customer[]> {
  const found: Customer[] = [];
  await changeLocalCustomers((list) => {
    const next = list.map((customer) => {
      const patch = patches.get(customer.id);
      if (!patch) return customer;
      const changed = finish(patched(customer, patch));
      found.push({ ...changed });
      return changed;
    });
    return found.length > 0 ? next : list;
  });
  return found;
}

/** Removes customers from the list in one write. Returns how many were found. */
export async function removeRows(ids: readonly string[]): Promise<number> {
  if (ids.length === 0) return 0;
  const going = new Set(ids);
  let removed = 0;
  await changeLocalCustomers((list) => {
    const rest = list.filter(({ id }) => !going.has(id));
    removed = list.length - rest.length;
    return removed > 0 ? rest : list;
  });
  return removed;
}

/** Deletes customers, and their visits only afterwards. */
export const removeOnPhone = (ids: readonly string[]): Promise<number> =>
  markedUnfinished(ids, async () => {
    const removed = await removeRows(ids);
    await removeVisitListsOf(ids).catch(() => undefined);
    await removeVisitRowsOf(ids).catch(() => undefined);
    return removed;
  });
