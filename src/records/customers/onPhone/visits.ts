import { inTurn } from '@/core/lib/async';
import { makeId } from '@/core/lib/ids';
import { definedFields } from '@/records/base/fields';
import { timesAfterChange } from '@/records/base/fieldTimes';
import { withoutSealed } from '@/records/base/sealedText';
import type { Customer, CustomerFields, Visit, VisitFields } from '@/records/base/types';
import { allOrNothing } from '@/records/base/undo';

import { laterTime, latestVisitTime, visitTime } from '../visitRules/visitTime';
import { type VisitKind, visitKind } from '../visitRules/visitView';
import { patched } from './customers';
import { changeLocalCustomers } from './storedList';
import { markedUnfinished } from './unfinishedVisits';
import {
  changeVisitList,
  findVisitRow,
  insertVisitRow,
  moveVisitRows,
  patchVisitRow,
  readVisitList,
  removeVisitRow,
  replaceVisitRows,
  storedRowOf,
  visitDatesOf,
  type VisitRow,
} from './visitStores';

/**
 * Visits of the offline edition. The visit's two copies and the customer are changed together or not at all.
 */

const inTurnOf = <Result>(customerId: string, work: () => Promise<Result>) =>
  inTurn(`visits ${customerId}`, work);

export const inVisitTurn = <Result>(customerId: string, work: () => Promise<Result>) =>
  inTurnOf(customerId, () => markedUnfinished([customerId], work));

/**
 * Waits for the turns of several customers, always in the same order, so that two calls can't block each other.
 */
export const inTurnOfAll = (customerIds: readonly string[], work: () => Promise<void>): Promise<void> =>
  [...new Set(customerIds)].sort().reduceRight((next, id) => () => inTurnOf(id, next), work)();

/** Returns an error handler that logs which copy has failed, and throws the error again. */
const logged =
  (text: string) =>
  (error: unknown): never => {
    console.error(text, error);
    throw error;
  };

const COUNTERS = { onsite: 'onsite_visit_count', phone: 'phone_visit_count' } as const;

/** Removes visits with the same id, except for the last one. */
const eachOnce = (visits: readonly Visit[]): Visit[] => [
  ...new Map(visits.map((visit) => [visit.id, visit])).values(),
];

/** Reads a customer's visits from both copies, which may differ after a failure or a restore. */
export const storedVisits = async (customerId: string): Promise<Visit[]> =>
  eachOnce([...(await visitDatesOf(customerId)), ...(await readVisitList(customerId))]);

/** Returns the visit counts of a customer. A count that the customer never had stays undefined. */
export function visitCountsOf(customer: Customer, visits: readonly Visit[]): Partial<Customer> {
  const counts: Pick<Customer, (typeof COUNTERS)[VisitKind]> = {};
  for (const counter of Object.values(COUNTERS)) if (customer[counter] !== undefined) counts[counter] = 0;
  for (const visit of eachOnce(visits)) {
    const kind = visitKind(visit);
    if (kind) counts[COUNTERS[kind]] = (counts[COUNTERS[kind]] ?? 0) + 1;
  }
  return counts;
}

/** Returns a function that updates a customer after one of these visits was changed or deleted. */
const recounted =
  (visits: readonly Visit[]) =>
  (customer: Customer): Customer => ({
    ...customer,
    ...visitCountsOf(customer, visits),
    last_visit_at: latestVisitTime(visits),
  });

/** Updates a customer after visits were added to the stored ones. */
export const withAddedVisits = (
  customer: Customer,
  stored: readonly Visit[],
  added: readonly Visit[],
): Customer =>
  added.reduce<Customer>(
    (before, visit) => ({
      ...before,
      last_visit_at: laterTime(before.last_visit_at, visitTime(visit)),
      updatedAt: visit.createdAt,
      field_times: timesAfterChange(before, []),
    }),
    { ...customer, ...visitCountsOf(customer, [...stored, ...added]) },
  );

/**
 * Changes one customer. Returns it as it was before, or null if it isn't on the phone, and a function that
 * undoes the change.
 */
export async function changeCustomer(customerId: string, work: (customer: Customer) => Customer) {
  const found: { before: Customer | null; changes: Partial<Customer> } = { before: null, changes: {} };
  const replaceBy = (change: (customer: Customer) => Customer) =>
    changeLocalCustomers((list) => {
      const customer = list.find(({ id }) => id === customerId);
      const changed = customer && change(customer);
      return changed === customer
        ? list
        : list.map((other) => (other === customer ? (changed as Customer) : other));
    });
  await replaceBy((customer) => {
    const changed = work(customer);
    found.before = customer;
    found.changes = Object.fromEntries(
      Object.entries(changed).filter(([field, value]) => value !== customer[field]),
    );
    return Object.keys(found.changes).length > 0 ? changed : customer;
  });
  const { before, changes } = found;
  const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
  // Another save may have changed the customer since. Its fields are kept.
  const undo = () =>
    replaceBy((customer) => {
      const fields = Object.keys(changes).filter((field) => isSame(customer[field], changes[field]));
      return { ...customer, ...Object.fromEntries(fields.map((field) => [field, before?.[field]])) };
    });
  return { before, undo };
}

const imagesText = (images: unknown) => JSON.stringify(images || []);

export const newVisitEntry = (customerId: string, visit: VisitFields, time: string): Visit => ({
  id: makeId('local_visit', 9),
  customerId,
  ...definedFields(visit),
  created_by: visit.created_by,
  updated_by: visit.updated_by || visit.created_by,
  createdAt: time,
  updatedAt: time,
});

/** Stores a visit in its customer's list and in the table, or in neither. */
export const storeEntry = (customerId: string, entry: Visit, customer: Customer | null): Promise<string> =>
  allOrNothing(async (ifLaterFails) => {
    ifLaterFails(await changeVisitList(customerId, (list) => eachOnce([...list, entry])));
    const { shop_sign_name, name: older, contact_name } = withoutSealed(customer ?? { id: customerId });
    const customer_name = shop_sign_name || older || contact_name;
    const row = storedRowOf({ ...entry, customer_name, images: entry.images || [] });
    await insertVisitRow(row).catch(logged('[addLocalVisit] Failed to save to all visits:'));
    return entry.id;
  });

/**
 * Adds a visit, and changes the customer along with it in one write. Returns the visit's id. A visit that
 * already has an id is stored only once, however often it is added.
 */
export const addVisitOnPhone = (
  customerId: string,
  visit: VisitFields,
  changes?: CustomerFields,
): Promise<string> =>
  inVisitTurn(customerId, () =>
    allOrNothing(async (ifLaterFails) => {
      const entry = newVisitEntry(customerId, visit, new Date().toISOString());
      const stored = await storedVisits(customerId);
      const after = (customer: Customer) => withAddedVisits(customer, stored, [entry]);
      const { before, undo } = await changeCustomer(customerId, (customer) =>
        changes ? patched(after(customer), changes) : after(customer),
      );
      if (changes && !before) throw new Error('未找到该客户数据');
      ifLaterFails(undo);
      return storeEntry(customerId, entry, before);
    }),
  );

/** Fields that can be changed, with their second name in the customer's list. */
const LIST_TWINS: Readonly<Record<string, string | null>> = {
  visitDate: 'visit_date',
  visitType: 'visit_type',
  content: null,
  images: null,
  nextVisitDate: 'next_visit_date',
  status: null,
  market_status: null,
  updated_by: null,
  latitude: null,
  longitude: null,
};

const given = (changes: VisitFields, names: readonly string[]) =>
  names.filter((name) => changes[name] !== undefined);

function listPatch(changes: VisitFields, now: string): Partial<Visit> {
  const patch: Partial<Visit> = { updatedAt: now, updated_at: now };
  for (const name of given(changes, Object.keys(LIST_TWINS))) {
    patch[name] = changes[name];
    const twin = LIST_TWINS[name];
    if (twin) patch[twin] = changes[name];
  }
  return patch;
}

function rowPatch(changes: VisitFields): Partial<VisitRow> {
  const { visitDate, visitType, nextVisitDate, images } = changes;
  const patch: Partial<Record<keyof VisitRow, unknown>> = {
    visit_date: visitDate,
    visit_type: visitType,
    content: changes.content,
    images: images === undefined ? undefined : imagesText(images),
    next_visit_date: nextVisitDate,
    status: changes.status,
    market_status: changes.market_status,
    updated_by: changes.updated_by,
  };
  return Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined));
}

/** Returns false if there is no such visit. */
export async function updateVisitOnPhone(visitId: string, changes: VisitFields): Promise<boolean> {
  const customerId = (await findVisitRow(visitId))?.customer_id;
  if (customerId === undefined) return false;
  return inVisitTurn(customerId ?? '', () =>
    allOrNothing(async (ifLaterFails) => {
      const stored = customerId ? await storedVisits(customerId) : [];
      const row = await findVisitRow(visitId);
      if (!row) return false;
      const now = new Date().toISOString();
      const patch = rowPatch(changes);

      if (customerId && ('visit_date' in patch || 'visit_type' in patch)) {
        const all = eachOnce([...stored, { ...row, ...patch } as Visit]);
        const { undo } = await changeCustomer(customerId, recounted(all));
        ifLaterFails(undo);
      }
      if (Object.keys(patch).length > 0) {
        await patchVisitRow(visitId, { ...patch, updated_at: now }).catch(
          logged('[updateLocalVisit] 更新全局拜访记录失败:'),
        );
        ifLaterFails(() => insertVisitRow(row));
      }
      if (customerId) {
        const entryPatch = listPatch(changes, now);
        await changeVisitList(customerId, (list) =>
          list.some(({ id }) => String(id) === visitId)
            ? list.map((entry) => (String(entry.id) === visitId ? { ...entry, ...entryPatch } : entry))
            : list,
        ).catch(logged('[updateLocalVisit] 更新客户维度拜访记录失败:'));
      }
      return true;
    }),
  );
}

export const deleteVisitOnPhone = (customerId: string, visitId: string): Promise<void> =>
  inVisitTurn(customerId, () =>
    allOrNothing(async (ifLaterFails) => {
      const rest = (visits: readonly Visit[]) => visits.filter(({ id }) => id !== visitId);
      const list = await readVisitList(customerId);
      const entry = list.find(({ id }) => id === visitId);
      if (entry) {
        const left = rest([...list, ...(await visitDatesOf(customerId))]);
        const { undo } = await changeCustomer(customerId, recounted(left));
        ifLaterFails(undo);
        ifLaterFails(await changeVisitList(customerId, rest));
      }
      await removeVisitRow(visitId).catch(logged('[deleteLocalVisit] Failed to delete from all visits:'));
    }),
  );

/** Moves all visits of one customer to another, and updates the counts of both. */
export function moveVisitsOnPhone(fromId: string, toId: string): Promise<void> {
  const ids = [fromId, toId];
  const inBothTurns = (work: () => Promise<void>) => inTurnOfAll(ids, () => markedUnfinished(ids, work));
  return inBothTurns(() =>
    allOrNothing(async (ifLaterFails) => {
      const none = { onsite_visit_count: 0, phone_visit_count: 0 };
      const all = [...(await storedVisits(toId)), ...(await storedVisits(fromId))];
      const from = await changeCustomer(fromId, (customer) => ({ ...customer, ...none }));
      ifLaterFails(from.undo);
      const to = await changeCustomer(toId, (customer) => ({
        ...customer,
        ...none,
        ...visitCountsOf(customer, all),
      }));
      ifLaterFails(to.undo);

      const moving = await readVisitList(fromId);
      const moved = moving.map((visit) => ({
        ...visit,
        customerId: toId,
        ...(visit.customer_id === undefined ? {} : { customer_id: toId }),
      }));
      ifLaterFails(await changeVisitList(toId, (list) => eachOnce([...list, ...moved])));
      ifLaterFails(await changeVisitList(fromId, () => []));
      await moveVisitRows(fromId, toId);
    }),
  );
}

/** Replaces the whole table; the customers' own lists stay. */
export const replaceVisitsOnPhone = (visits: readonly Visit[]): Promise<void> =>
  replaceVisitRows(visits.map(storedRowOf));
