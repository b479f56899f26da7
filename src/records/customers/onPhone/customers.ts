import { makeId } from '@/core/lib/ids';
import { givenFields } from '@/records/base/fields';
import { timesAfterChange } from '@/records/base/fieldTimes';
import { refuseSealedChanges } from '@/records/base/sealedText';
import type { Customer, CustomerFields } from '@/records/base/types';

import { laterTime } from '../visitRules/visitTime';
import { changeLocalCustomers } from './storedList';
import { untilFinished } from './unfinishedVisits';
import { removeVisitListsOf, removeVisitRowsOf } from './visitStores';

/** Changes of the list on the phone, each by id. */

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
 * The customer with changes laid over it. `last_visit_at` only moves forward: every saved visit sends its own date,
 * also that of an older visit.
 */
export function patched(customer: Customer, patch: CustomerFields): Customer {
  const changes = givenFields(patch);
  refuseSealedChanges(customer, changes);
  if ('last_visit_at' in changes) {
    changes.last_visit_at = laterTime(customer.last_visit_at, changes.last_visit_at);
  }
  const field_times = timesAfterChange(customer, Object.keys(changes));
  return { ...customer, ...changes, id: customer.id, updatedAt: now(), field_times };
}

/**
 * Lays changes over customers of the phone, by id, in one write; answers those that were found, as they are now. They
 * count as changed now; what the user has not changed (a position that was looked up) goes through
 * `changeLocalCustomers`. `finish` has the last word, in the same write.
 */
export async function patchLocalCustomers(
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

/** Takes customers out of the list in one write; answers how many were there. */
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

/** Their visits go with them, but never before them. */
export const removeOnPhone = (ids: readonly string[]): Promise<number> =>
  untilFinished(ids, async () => {
    const removed = await removeRows(ids);
    await removeVisitListsOf(ids).catch(() => undefined);
    await removeVisitRowsOf(ids).catch(() => undefined);
    return removed;
  });
