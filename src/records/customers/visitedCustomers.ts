import { messageOf } from '@/core/lib/errors';
import { presentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import { withValueTime } from '@/records/base/fieldTimes';
import type { Customer, CustomerFields, Visit, VisitFields } from '@/records/base/types';
import { kindOf, type Part, type PartFailure } from '@/records/queue';

import type { CustomerOrder, SentOrder } from './onBackend/saving';
import { partsOfChangedVisit } from './onBackend/savingVisits';
import { readVisitsAtHand } from './onBackend/shownVisits';
import { madeUpPart, newVisitId } from './onBackend/visitParts';
import { newOnPhone, patched } from './onPhone/customers';
import { changeLocalCustomers, readLocalCustomersRaw } from './onPhone/storedList';
import {
  addVisitOnPhone,
  changeCustomer,
  entryOf,
  inVisitTurn,
  storedVisits,
  storeEntry,
  updateVisitOnPhone,
  visited,
} from './onPhone/visits';
import { countRowImages } from './onPhone/visitStores';
import { isMadeUp, madeUpFor } from './visitRules/madeUp';
import { dropDraft, patchCustomerFields, saveInNetwork, withFollowing } from './writing';

/**
 * Customers that are saved together with visits, files and marks: in the network edition as one save, which waits whole
 * for the backend. On the phone each write of the customer list costs as much as the list is long: here one serves all.
 */
export interface SavedWith {
  /** Not all of it has reached the backend; it is on the phone and follows by itself. */
  isWaiting: boolean;
  /** Files, photos and marks that could not be saved beside the customer and its visits. */
  failures: readonly PartFailure[];
}

interface VisitedCustomer extends SavedWith {
  customer: Customer;
  /** For each visit its id, or why it could not be stored. */
  visits: PromiseSettledResult<string>[];
}

type SaveOptions = Pick<CustomerOrder, 'name' | 'newId' | 'parts' | 'doubts' | 'isCorrection'>;

/**
 * Adds a customer, or changes the one with the id, and then adds the visits. Fails when the customer could not be
 * stored, and then no visit is; null when there is no such customer, or the user has taken a new one back. It stays when
 * a visit fails.
 */
export async function saveVisitedCustomer(
  id: string | null,
  fields: CustomerFields,
  visits: readonly VisitFields[],
  options: SaveOptions = {},
): Promise<VisitedCustomer | null> {
  if ((await getAppMode()) === 'offline') {
    const asked = await settleOnPhone(options.doubts);
    const original = id === null ? null : await originalOf(id);
    const saved = asked && (await saveOnPhone(original ?? id, { ...fields, ...asked }, visits));
    if (!saved) return null;
    const parts = original ? await withFollowing(id!, saved.customer, options.parts) : options.parts;
    const done = await doOnPhone(saved.customer.id, parts);
    // Not before: an app that ends meanwhile would lose the draft's files.
    if (original) await dropDraft(id!, saved.customer);
    return { ...saved, ...done };
  }
  const sent = await sendWithVisits({ id, fields, visits, isCorrection: true, ...options });
  if (sent.isTakenBack) return null;
  const { customer, visitIds, isWaiting, failures } = sent;
  const visitResult = (visitId: string): PromiseSettledResult<string> => {
    const failure = failures.find(({ data }) => data.id === visitId);
    return failure
      ? { status: 'rejected', reason: new Error(failure.reason) }
      : { status: 'fulfilled', value: visitId };
  };
  return {
    customer,
    isWaiting,
    visits: visitIds.map(visitResult),
    failures: failures.filter(({ data }) => !visitIds.includes(String(data.id))),
  };
}

async function sendWithVisits(order: CustomerOrder): Promise<SentOrder> {
  const visits = (order.visits ?? []).map((visit) => ({ ...visit, id: visit.id || newVisitId() }));
  const replaced = order.id === null || visits.length === 0 ? [] : await madeUpParts(order.id, visits);
  const sent = await saveInNetwork({ ...order, visits, parts: [...(order.parts ?? []), ...replaced] });
  // The customer list holds all visits for some seconds, without the one that was just noted.
  if (order.isVisitFirst || visits.length > 0) invalidateVisitsCache();
  return sent;
}

/** A visit that a photo has made up stays until the noted one has arrived: that may be refused. */
async function madeUpParts(customerId: string, visits: readonly VisitFields[]): Promise<Part[]> {
  const places = madeUpFor(await readVisitsAtHand(customerId), visits, await presentAccount());
  return visits.flatMap((visit, index) => (places[index] ? madeUpPart(places[index], visit) : []));
}

/** The customer that a draft changes. */
const originalOf = async (id: string): Promise<string | null> =>
  (await readLocalCustomersRaw()).find((customer) => customer.id === id)?.draft_of || null;

/** Asks about doubles. Answers the record's note of that; null when the user does not want the customer after all. */
async function settleOnPhone(doubts: CustomerOrder['doubts'] = []): Promise<CustomerFields | null> {
  let isAsked = false;
  for (const doubt of doubts) {
    const ask = await doubt().catch(() => null);
    if (ask && !(await ask(false))) return null;
    isAsked ||= ask !== null;
  }
  return isAsked ? { acknowledgeDuplicate: true } : {};
}

/** Offline nothing waits: each part is done at once, and one that fails stops no other. */
async function doOnPhone(customerId: string, parts: readonly Part[] = []): Promise<SavedWith> {
  const failures: PartFailure[] = [];
  for (const part of parts) {
    await kindOf(part)
      .onPhone?.(customerId, part)
      .catch((error: unknown) =>
        failures.push({ kind: part.kind, data: part.data, reason: messageOf(error) }),
      );
  }
  return { isWaiting: false, failures };
}

async function settleInOrder<Item>(items: readonly Item[], work: (item: Item) => Promise<string>) {
  const results: PromiseSettledResult<string>[] = [];
  for (const item of items) results.push(...(await Promise.allSettled([work(item)])));
  return results;
}

/** By the id that a new visit brings: a further press of its form changes what the first one has stored. */
const placeOf = new Map<unknown, string>();

/** On the phone a visit replaces the one with its id. Of those that are stored only the number of pictures is known. */
async function inTheirPlaces(
  visits: readonly VisitFields[],
  stored: readonly Visit[],
): Promise<VisitFields[]> {
  if (visits.length === 0 || stored.length === 0) return [...visits];
  const counts = await countRowImages(stored.map(({ id }) => id));
  const known = stored.map((visit) => ({
    ...visit,
    images: Array<string>(counts.get(visit.id) ?? 0).fill(''),
  }));
  const madeUp = madeUpFor(known, visits);
  return visits.map((visit, index) => {
    const before = known.find((one) => one.id === placeOf.get(visit.id) && !isMadeUp(one));
    const id = before?.id ?? madeUp[index];
    if (!id) return visit;
    if (visit.id) placeOf.set(visit.id, id);
    return { ...visit, id };
  });
}

function saveOnPhone(
  givenId: string | null,
  fields: CustomerFields,
  visits: readonly VisitFields[],
): Promise<Pick<VisitedCustomer, 'customer' | 'visits'> | null> {
  const made = givenId === null ? newOnPhone(fields) : null;
  const id = made?.id ?? givenId!;
  return inVisitTurn(id, async () => {
    const now = Date.now();
    // A customer whose visits cannot be read is saved all the same, and counts as before.
    const earlier = made ? [] : await storedVisits(id).catch(() => null);
    // Lists put the latest first: visits of one press would stand there in any order.
    const placed = await inTheirPlaces(visits, earlier ?? []).catch(() => visits);
    const entries = placed.map((visit, index) => entryOf(id, visit, new Date(now + index).toISOString()));
    const after = (customer: Customer, added: readonly Visit[]) =>
      earlier && added.length > 0 ? visited(customer, earlier, added) : customer;
    const saved = { customer: made };
    await changeLocalCustomers((list) => {
      if (made) return [...list, after(made, entries)];
      const before = list.find((customer) => customer.id === id);
      if (!before) return list;
      const changed = patched(before, fields);
      // The first visit of a new customer settles the day that was only suggested. Agreed on as late as now, when the draft
      // is finished, that day would be overdue at once.
      const customer = fields.isDraft === false ? withValueTime(changed, 'follow_up_date', 0) : changed;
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

interface VisitOfCustomer {
  customerId: string;
  /** The visit that is changed; null for a new one. */
  visitId: string | null;
  /** Of a new visit all fields, else what is to change. */
  visit: VisitFields;
  /** Fields that the customer takes over from it. */
  changes: CustomerFields;
}

/**
 * Saves a visit with what its customer takes over from it. Null when the visit to change is gone. On the phone a new
 * visit and its customer's changes are both stored, or neither.
 */
export async function saveVisit(
  { customerId, visitId, visit, changes }: VisitOfCustomer,
  options: SaveOptions = {},
): Promise<(SavedWith & { id: string }) | null> {
  if ((await getAppMode()) === 'offline') {
    const [added] = visitId ? [] : await inTheirPlaces([visit], await storedVisits(customerId));
    const id = visitId ?? (await addVisitOnPhone(customerId, added!, changes));
    if (visitId) {
      if (!(await updateVisitOnPhone(visitId, visit))) return null;
      const isChanged = Object.keys(changes).length > 0;
      if (isChanged && !(await patchCustomerFields(customerId, changes))) throw new Error('未找到该客户数据');
    }
    return { id, ...(await doOnPhone(customerId, options.parts)) };
  }
  if (!visitId) {
    const order = { id: customerId, fields: changes, visits: [visit], isVisitFirst: true, ...options };
    const { visitIds, isWaiting, failures } = await sendWithVisits(order);
    return { id: visitIds[0]!, isWaiting, failures };
  }
  const own = await partsOfChangedVisit(visitId, visit);
  if (!own) return null;
  const parts = [...own.parts, ...(options.parts ?? [])];
  const sent = await sendWithVisits({
    id: customerId,
    fields: changes,
    ...options,
    parts,
    isVisitFirst: true,
  });
  return { id: visitId, isWaiting: own.isWaiting || sent.isWaiting, failures: sent.failures };
}
