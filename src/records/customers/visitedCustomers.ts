import { messageOf } from '@/core/lib/errors';
import { currentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import { withValueTime } from '@/records/base/fieldTimes';
import type { Customer, CustomerFields, Visit, VisitFields } from '@/records/base/types';
import { kindOf, type Part, type PartFailure } from '@/records/queue';

import type { CustomerSaveRequest, CustomerSaveResult } from './onBackend/saving';
import { partsOfChangedVisit } from './onBackend/savingVisits';
import { readVisitsAtHand } from './onBackend/shownVisits';
import { madeUpPart, newVisitId } from './onBackend/visitParts';
import { newOnPhone, patched } from './onPhone/customers';
import { changeLocalCustomers, readLocalCustomersRaw } from './onPhone/storedList';
import {
  addVisitOnPhone,
  changeCustomer,
  newVisitEntry,
  inVisitTurn,
  storedVisits,
  storeEntry,
  updateVisitOnPhone,
  withAddedVisits,
} from './onPhone/visits';
import { countRowImages } from './onPhone/visitStores';
import { isMadeUp, madeUpFor } from './visitRules/madeUp';
import { dropDraft, patchCustomerFields, saveInNetwork, withDraftParts } from './writing';

/**
 * The result of saving a customer together with visits, files and marks. In the network edition these are one
 * save, which waits for the backend as a whole. On the phone they share one write of the customer list, because
 * each write takes longer the longer the list is.
 */
export interface SaveOutcome {
  /** Part of the save hasn't reached the backend yet. It is stored on the phone and sent automatically. */
  isWaiting: boolean;
  /** Files, photos and marks that couldn't be saved along with the customer and its visits. */
  failures: readonly PartFailure[];
}

interface VisitedCustomer extends SaveOutcome {
  customer: Customer;
  /** For each visit its id, or the reason why it couldn't be stored. */
  visits: PromiseSettledResult<string>[];
}

type SaveOptions = Pick<
  CustomerSaveRequest,
  'name' | 'newId' | 'parts' | 'duplicateChecks' | 'reportsRefusal'
>;

/**
 * Creates a customer, or changes the one with this id, and then adds the visits. If the customer can't be
 * stored, this fails and no visit is stored either. If a visit can't be stored, the customer stays. Returns
 * null if there is no such customer, or if the user has decided against a new one.
 */
export async function saveVisitedCustomer(
  id: string | null,
  fields: CustomerFields,
  visits: readonly VisitFields[],
  options: SaveOptions = {},
): Promise<VisitedCustomer | null> {
  if ((await getAppMode()) === 'offline') {
    const asked = await askAboutDuplicates(options.duplicateChecks);
    const original = id === null ? null : await originalOf(id);
    const saved = asked && (await saveOnPhone(original ?? id, { ...fields, ...asked }, visits));
    if (!saved) return null;
    const parts = original ? await withDraftParts(id!, saved.customer, options.parts) : options.parts;
    const done = await runParts(saved.customer.id, parts);
    // Drops the draft last: its files would be lost if the app ended before they are saved.
    if (original) await dropDraft(id!, saved.customer);
    return { ...saved, ...done };
  }
  const result = await sendWithVisits({ id, fields, visits, reportsRefusal: true, ...options });
  if (result.isWithdrawn) return null;
  const { customer, visitIds, isWaiting, failures } = result;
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

async function sendWithVisits(request: CustomerSaveRequest): Promise<CustomerSaveResult> {
  const visits = (request.visits ?? []).map((visit) => ({ ...visit, id: visit.id || newVisitId() }));
  const replaced = request.id === null || visits.length === 0 ? [] : await madeUpParts(request.id, visits);
  const result = await saveInNetwork({ ...request, visits, parts: [...(request.parts ?? []), ...replaced] });
  // The cached list of all visits doesn't have the new one.
  if (request.isVisitFirst || visits.length > 0) invalidateVisitsCache();
  return result;
}

/**
 * Creates the parts that replace visits which the app has added for photos. Such a visit stays until the user's
 * own one has arrived, since the backend may refuse that.
 */
async function madeUpParts(customerId: string, visits: readonly VisitFields[]): Promise<Part[]> {
  const places = madeUpFor(await readVisitsAtHand(customerId), visits, await currentAccount());
  return visits.flatMap((visit, index) => (places[index] ? madeUpPart(places[index], visit) : []));
}

/** Returns the id of the existing customer that a draft belongs to; null for anything else. */
const originalOf = async (id: string): Promise<string | null> =>
  (await readLocalCustomersRaw()).find((customer) => customer.id === id)?.draft_of || null;

/**
 * Asks the user about possible duplicates. Returns the fields that record the answer, or null if the user
 * decides against the new customer.
 */
async function askAboutDuplicates(
  duplicateChecks: CustomerSaveRequest['duplicateChecks'] = [],
): Promise<CustomerFields | null> {
  let isAsked = false;
  for (const check of duplicateChecks) {
    const ask = await check().catch(() => null);
    if (ask && !(await ask(false))) return null;
    isAsked ||= ask !== null;
  }
  return isAsked ? { acknowledgeDuplicate: true } : {};
}

/** Runs the parts at once, as there is no queue offline. If one fails, the others still run. */
async function runParts(customerId: string, parts: readonly Part[] = []): Promise<SaveOutcome> {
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

/**
 * Ids of stored visits by the id that their form gave them. Saving the same form again then changes the stored
 * visit.
 */
const storedIds = new Map<unknown, string>();

/**
 * Gives each visit the id of the stored one that it replaces, if there is one. Stored visits are read without
 * their pictures, of which only the number is needed.
 */
async function withStoredIds(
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
    const before = known.find((one) => one.id === storedIds.get(visit.id) && !isMadeUp(one));
    const id = before?.id ?? madeUp[index];
    if (!id) return visit;
    if (visit.id) storedIds.set(visit.id, id);
    return { ...visit, id };
  });
}

function saveOnPhone(
  givenId: string | null,
  fields: CustomerFields,
  visits: readonly VisitFields[],
): Promise<Pick<VisitedCustomer, 'customer' | 'visits'> | null> {
  const created = givenId === null ? newOnPhone(fields) : null;
  const id = created?.id ?? givenId!;
  return inVisitTurn(id, async () => {
    const now = Date.now();
    // If its visits can't be read, the customer is saved anyway and keeps its counts.
    const earlier = created ? [] : await storedVisits(id).catch(() => null);
    // Lists are sorted by time. Visits that are saved together would have no fixed order without different
    // times.
    const identified = await withStoredIds(visits, earlier ?? []).catch(() => visits);
    const entries = identified.map((visit, index) =>
      newVisitEntry(id, visit, new Date(now + index).toISOString()),
    );
    const after = (customer: Customer, added: readonly Visit[]) =>
      earlier && added.length > 0 ? withAddedVisits(customer, earlier, added) : customer;
    const saved = { customer: created };
    await changeLocalCustomers((list) => {
      if (created) return [...list, after(created, entries)];
      const before = list.find((customer) => customer.id === id);
      if (!before) return list;
      const changed = patched(before, fields);
      // When a draft is completed, its suggested follow-up date counts as set long ago, so that the first visit
      // settles it. If it counted as set now, the follow-up would be overdue at once.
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

/** Corrects a customer's counts if they include a visit that couldn't be stored. */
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
  /** All fields of a new visit, otherwise only the changes. */
  visit: VisitFields;
  /** The pictures of a changed visit as its form showed them first. */
  imagesBefore?: readonly string[];
  /** Fields of the customer that change with the visit. */
  changes: CustomerFields;
}

/**
 * Saves a visit and the changes of its customer that come with it. Returns null if the visit to change no
 * longer exists. On the phone, a new visit and its customer's changes are stored together or not at all.
 */
export async function saveVisit(
  { customerId, visitId, visit, imagesBefore, changes }: VisitOfCustomer,
  options: SaveOptions = {},
): Promise<(SaveOutcome & { id: string }) | null> {
  if ((await getAppMode()) === 'offline') {
    const [added] = visitId ? [] : await withStoredIds([visit], await storedVisits(customerId));
    const id = visitId ?? (await addVisitOnPhone(customerId, added!, changes));
    if (visitId) {
      if (!(await updateVisitOnPhone(visitId, visit))) return null;
      const isChanged = Object.keys(changes).length > 0;
      if (isChanged && !(await patchCustomerFields(customerId, changes))) throw new Error('未找到该客户数据');
    }
    return { id, ...(await runParts(customerId, options.parts)) };
  }
  if (!visitId) {
    const request = { id: customerId, fields: changes, visits: [visit], isVisitFirst: true, ...options };
    const { visitIds, isWaiting, failures } = await sendWithVisits(request);
    return { id: visitIds[0]!, isWaiting, failures };
  }
  const own = await partsOfChangedVisit(visitId, visit, imagesBefore);
  if (!own) return null;
  const parts = [...own.parts, ...(options.parts ?? [])];
  const result = await sendWithVisits({
    id: customerId,
    fields: changes,
    ...options,
    parts,
    isVisitFirst: true,
  });
  return { id: visitId, isWaiting: own.isWaiting || result.isWaiting, failures: result.failures };
}
