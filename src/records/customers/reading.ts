import { getAppMode, getAppModeOr } from '@/core/session/connectionMode';
import { SEARCHED } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import { answerOrHeld } from '@/records/base/answers/lateAnswers';
import { netCustomersCacheKey } from '@/records/base/answers/networkListCache';
import type { Customer } from '@/records/base/types';
import {
  isNetworkError,
  isOfRecord,
  isPendingId,
  presentId,
  recordIdsRead,
  type Save,
} from '@/records/queue';

import { allAnswered, answeredCustomer, answeredCustomers } from './onBackend/answered';
import { findNetCustomer, type NetCustomerFilters } from './onBackend/networkCustomers';
import { CREATE_PART, pendingCustomers } from './onBackend/pendingQueue';
import { getPendingCreateViews, readWaitingCustomers } from './onBackend/waiting';
import { listAllNetCustomers } from './onBackend/wholeList';
import { customersAmong, isDraftLike, isLocalOnlyId, type Wanted } from './onPhone/origin';
import { readLocalCustomersCopy } from './onPhone/storedList';

async function listOnPhone(): Promise<Customer[]> {
  try {
    return await readLocalCustomersCopy();
  } catch (error) {
    console.error('获取本地客户失败:', error);
    return [];
  }
}

/** A completed draft is shown as the customer that it has become. */
async function drafts(wanted: Wanted): Promise<Customer[]> {
  const completed = new Set((await pendingCustomers.list()).map(({ draft }) => draft));
  return customersAmong(await listOnPhone(), wanted).filter(
    (customer) =>
      isDraftLike(customer) && !completed.has(customer.id) && presentId(customer.id) === customer.id,
  );
}

/** Customers who were changed without signal are there after a restart, too: their saves hold them. */
const keptWithChanges = async (): Promise<Customer[]> =>
  (await pendingCustomers.list(({ parts }) => !parts.some(({ kind }) => kind === CREATE_PART))).flatMap(
    ({ id, view }) => (view ? { ...view, id: presentId(id) } : []),
  );

/**
 * What is known of the backend's customers; null when nothing is, and the phone has none of its own. Nobody `counts` a
 * part of them.
 */
async function heldCustomers(
  filters: NetCustomerFilters | undefined,
  counts: boolean,
  wanted: Wanted,
): Promise<readonly Customer[] | null> {
  if (counts && !answeredCustomers.isComplete()) return null;
  const answered = allAnswered(filters);
  const kept = new Map((await keptWithChanges()).map((customer) => [customer.id, customer]));
  const held = [
    ...(answered ?? []),
    ...[...kept.values()].filter(({ id }) => answeredCustomers.find(id) === undefined),
  ];
  const hasOwn = async () => (await getPendingCreateViews()).length + (await drafts(wanted)).length > 0;
  return answered || held.length > 0 || (await hasOwn()) ? held : null;
}

/** The whole list, with what only the phone has and knows. `before` is what waited when the backend was asked. */
async function listed(
  answered: readonly Customer[],
  before: readonly Save[],
  wanted: Wanted,
): Promise<Customer[]> {
  const { made, asSaved, isMade } = await readWaitingCustomers(before);
  const saved = answered.filter((customer) => !isMade(customer)).map(asSaved);
  return [...made, ...(await drafts(wanted)), ...saved];
}

/**
 * For screens. Offline the filters are not used; in the network edition drafts and what waits to be made are shown
 * whatever the filters say. `isWhole` is false while the backend has not answered: then its customers are all that it has
 * answered before, with what the user has changed since; `isOwn` when it has not answered any, as after a start. Fails
 * when there is nothing to show. Who `waits` gets the answer, however long it takes, as does who `counts` customers
 * unless told otherwise. Customers of the backend come without `last_visit_at`: that is known from their visits alone.
 */
export async function readCustomerList(
  filters?: NetCustomerFilters,
  { counts = false, waits = counts, ...wanted }: Wanted & { counts?: boolean; waits?: boolean } = {},
): Promise<{ customers: Customer[]; isWhole: boolean; isOwn?: boolean }> {
  // A phone whose storage fails does not even tell its edition: its list is then empty.
  if ((await getAppModeOr('offline')) === 'offline')
    return { customers: customersAmong(await listOnPhone(), wanted), isWhole: true };
  const before = await pendingCustomers.list();
  const { value, isAnswered } = await answerOrHeld(
    `customers list ${netCustomersCacheKey({ ...filters })}`,
    () => listAllNetCustomers(filters),
    () => heldCustomers(filters, counts, wanted),
    { waits },
  );
  const isOwn = !isAnswered && !allAnswered(filters);
  return { customers: await listed(value, before, wanted), isWhole: isAnswered, isOwn };
}

/** Callers may change the records they get; nothing is stored by that. */
export const getLocalCustomers = async (filters?: NetCustomerFilters): Promise<Customer[]> =>
  (await readCustomerList(filters)).customers;

/** For whoever must not take a part for the whole: fails where the phone or the backend cannot be read. */
export async function readAllCustomers(wanted: Wanted = {}): Promise<Customer[]> {
  if ((await getAppMode()) === 'offline') return customersAmong(await readLocalCustomersCopy(), wanted);
  const before = await pendingCustomers.list();
  const answered = await listAllNetCustomers().catch((error: unknown) => {
    throw isNetworkError(error) ? new Error('客户列表加载失败，请检查网络') : error;
  });
  return listed(answered, before, wanted);
}

/** Customers with the keyword in a name or the address, whatever its case, or in the telephone number as typed. */
export async function searchLocalCustomers(keyword: string): Promise<Customer[]> {
  const wanted = keyword.toLowerCase();
  return (await getLocalCustomers()).filter(
    (customer) =>
      SEARCHED.store.some((field) => trimmedText(customer[field]).toLowerCase().includes(wanted)) ||
      trimmedText(customer.phone).includes(keyword),
  );
}

const findOnPhone = async (id: string): Promise<Customer | null> =>
  (await listOnPhone()).find((customer) => customer.id === id) ?? null;

/**
 * `isReached` is false while the backend has not answered: then the customer is as it was answered before, with what the
 * user has changed since, or null when nothing is known of it. Null with `isReached` means that there is no such
 * customer. `map` asks for one that only the map may show. Who changes a customer by what is read `waits` for the answer.
 */
export async function readCustomer(
  id: string,
  { waits, ...sight }: { map?: string; waits?: boolean } = {},
): Promise<{ customer: Customer | null; isReached: boolean }> {
  if (isLocalOnlyId(id) || (await getAppMode()) === 'offline')
    return { customer: await findOnPhone(id), isReached: true };
  await recordIdsRead();
  const views = isPendingId(presentId(id)) ? await getPendingCreateViews() : [];
  const present = presentId(id);
  if (isPendingId(present))
    return { customer: views.find((view) => view.id === present) ?? null, isReached: true };
  const before = await pendingCustomers.list(isOfRecord(present));
  const { value, isAnswered } = await answerOrHeld(
    `customers ${present} ${sight.map ?? ''}`,
    () => findNetCustomer(present, sight),
    async () =>
      answeredCustomer(present, sight) ??
      (await keptWithChanges()).find((kept) => kept.id === present) ??
      null,
    { waits },
  ).catch((error: unknown) => {
    console.warn('[readCustomer] backend not reached:', error);
    return { value: null, isAnswered: false };
  });
  const customer = value && (await readWaitingCustomers(before)).asSaved(value);
  return { customer, isReached: isAnswered };
}

/** Null also when nothing is known of it. */
export const getLocalCustomer = async (id: string, sight?: { map?: string }): Promise<Customer | null> =>
  (await readCustomer(id, sight)).customer;

export const getLocalCustomerById = (id: string): Promise<Customer | null> => getLocalCustomer(id);

/**
 * True only when there surely is no such customer: fails where the phone or the backend cannot tell. `map` also finds
 * one that only the map may show.
 */
export async function isCustomerGone(id: string, sight: { map?: string } = {}): Promise<boolean> {
  const isMissing = (customers: readonly Customer[]) => !customers.some((customer) => customer.id === id);
  if (isLocalOnlyId(id) || (await getAppMode()) === 'offline')
    return isMissing(await readLocalCustomersCopy());
  await recordIdsRead();
  if (isPendingId(presentId(id)) && !isMissing(await getPendingCreateViews())) return false;
  return isPendingId(presentId(id)) || (await findNetCustomer(presentId(id), sight)) === null;
}
