import type { Customer, CustomerFields, Visit, VisitFields } from '@/records/base/types';

import { addLocalCustomer, updateLocalCustomer } from './index';
import { newOnPhone, patched } from './store/onPhone';
import { isOffline } from './store/origin';
import { changeLocalCustomers } from './store/storedList';
import { addLocalVisit } from './visits';
import {
  addVisitOnPhone,
  changeCustomer,
  entryOf,
  inVisitTurn,
  storedVisits,
  storeEntry,
  visited,
} from './visits/onPhone';

/**
 * Customers that are saved together with visits. On the phone each write of the customer list costs as much as the list
 * is long: here one serves both.
 */
export interface VisitedCustomer {
  customer: Customer;
  /** What became of each visit: its id, or why it could not be stored. */
  visits: PromiseSettledResult<string>[];
}

/**
 * Adds a customer, or changes the one with the id, and then adds the visits. Fails when the customer could not be
 * stored, and then no visit is; null when there is no such customer. It stays when a visit fails.
 */
export async function saveVisitedCustomer(
  id: string | null,
  fields: CustomerFields,
  visits: readonly VisitFields[],
): Promise<VisitedCustomer | null> {
  if (await isOffline()) return saveOnPhone(id, fields, visits);
  const saved = id === null ? await addLocalCustomer(fields) : await updateLocalCustomer(id, fields);
  if (!saved) return null;
  const customer = { ...saved, id: saved.id || id! };
  return { customer, visits: await settleInOrder(visits, (visit) => addLocalVisit(customer.id, visit)) };
}

async function settleInOrder<Item>(items: readonly Item[], work: (item: Item) => Promise<string>) {
  const results: PromiseSettledResult<string>[] = [];
  for (const item of items) results.push(...(await Promise.allSettled([work(item)])));
  return results;
}

function saveOnPhone(
  givenId: string | null,
  fields: CustomerFields,
  visits: readonly VisitFields[],
): Promise<VisitedCustomer | null> {
  const made = givenId === null ? newOnPhone(fields) : null;
  const id = made?.id ?? givenId!;
  return inVisitTurn(id, async () => {
    const now = Date.now();
    // Each a little later than the one before it, as they stand in the lists.
    const entries = visits.map((visit, index) => entryOf(id, visit, new Date(now + index).toISOString()));
    // Visits that cannot be read do not keep the customer from being saved; its counters then stay.
    const earlier = made ? [] : await storedVisits(id).catch(() => null);
    const after = (customer: Customer, added: readonly Visit[]) =>
      earlier && added.length > 0 ? visited(customer, earlier, added) : customer;
    const saved = { customer: made };
    await changeLocalCustomers((list) => {
      if (made) return [...list, after(made, entries)];
      const before = list.find((customer) => customer.id === id);
      if (!before) return list;
      const customer = patched(before, fields);
      saved.customer = customer;
      return list.map((other) => (other === before ? after(customer, entries) : other));
    });
    const { customer } = saved;
    if (!customer) return null;

    const results = await settleInOrder(entries, (entry) => storeEntry(id, entry, customer));
    const stored = entries.filter((_, index) => results[index]?.status === 'fulfilled');
    const present = after(customer, stored);
    if (stored.length < entries.length) await countAgain(present);
    return { customer: present, visits: results };
  });
}

/** After a visit that could not be stored, although the customer counts it already. */
async function countAgain({ id, onsite_visit_count, phone_visit_count, last_visit_at }: Customer) {
  const counted = { onsite_visit_count, phone_visit_count, last_visit_at };
  await changeCustomer(id, (customer) => ({ ...customer, ...counted })).catch((error: unknown) =>
    console.error('[records] 撤销失败:', error),
  );
}

/**
 * Adds a visit and what its customer takes over from it. The backend takes the visit alone: there `isCustomerChanged` is
 * false, and the caller changes the customer next. On the phone both are stored, or neither.
 */
export async function addVisitWithChanges(
  customerId: string,
  visit: VisitFields,
  changes: CustomerFields,
): Promise<{ id: string; isCustomerChanged: boolean }> {
  const isCustomerChanged = await isOffline();
  const id = isCustomerChanged
    ? await addVisitOnPhone(customerId, visit, changes)
    : await addLocalVisit(customerId, visit);
  return { id, isCustomerChanged };
}
