import { getAppMode, getAppModeOr } from '@/core/session/connectionMode';
import { SEARCHED } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import { answerOrCached } from '@/records/base/answers/lateAnswers';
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

import { allCachedCustomers, cachedCustomer, customerCache } from './onBackend/customerCache';
import { findNetCustomer, type NetCustomerFilters } from './onBackend/networkCustomers';
import { completedDrafts, CREATE_PART, pendingCustomers } from './onBackend/pendingQueue';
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

/** Reads the drafts. Completed ones are left out, because they are shown as the customers they have become. */
async function drafts(wanted: Wanted): Promise<Customer[]> {
  const completed = await completedDrafts();
  return customersAmong(await listOnPhone(), wanted).filter(
    (customer) =>
      isDraftLike(customer) && !completed.has(customer.id) && presentId(customer.id) === customer.id,
  );
}

/** Returns the draft with a customer's unfinished changes, if there is one. */
export const findUnfinishedChanges = async (customerId: string): Promise<Customer | undefined> =>
  (await drafts({ unfinishedChanges: true })).find(({ draft_of }) => draft_of === presentId(customerId));

/**
 * Returns the customers with unsent changes, as stored along with these. They are available even after a
 * restart without signal.
 */
const keptWithChanges = async (): Promise<Customer[]> =>
  (await pendingCustomers.list(({ parts }) => !parts.some(({ kind }) => kind === CREATE_PART))).flatMap(
    ({ id, view }) => (view ? { ...view, id: presentId(id) } : []),
  );

/**
 * Returns the backend's customers as far as they are known, or null if none are and the phone has none of its
 * own either. With `counts`, only a complete list will do.
 */
async function cachedCustomers(
  filters: NetCustomerFilters | undefined,
  counts: boolean,
  wanted: Wanted,
): Promise<readonly Customer[] | null> {
  if (counts && !customerCache.isComplete()) return null;
  const answered = allCachedCustomers(filters);
  const kept = new Map((await keptWithChanges()).map((customer) => [customer.id, customer]));
  const cached = [
    ...(answered ?? []),
    ...[...kept.values()].filter(({ id }) => customerCache.find(id) === undefined),
  ];
  const hasOwn = async () => (await getPendingCreateViews()).length + (await drafts(wanted)).length > 0;
  return answered || cached.length > 0 || (await hasOwn()) ? cached : null;
}

/**
 * Adds drafts and unsent changes to the backend's customers. `before` is the queue at the time the backend was
 * asked.
 */
async function listed(
  answered: readonly Customer[],
  before: readonly Save[],
  wanted: Wanted,
): Promise<Customer[]> {
  const { created, asSaved, hasArrived } = await readWaitingCustomers(before);
  const saved = answered.filter((customer) => !hasArrived(customer)).map(asSaved);
  return [...created, ...(await drafts(wanted)), ...saved];
}

/**
 * Reads the customer list for a screen. Filters only apply in the network edition, and there not to drafts and
 * customers that are still to be created on the backend.
 *
 * `isWhole` is false while the backend hasn't answered: the list then has the cached customers with the user's
 * changes. `isOnlyUnsent` is true if none are cached, as after a start. Fails if there is nothing to show. With
 * `waits`, waits for the answer however long it takes; that is the default with `counts`.
 *
 * The backend's customers have no `last_visit_at`, which is known only from their visits.
 */
export async function readCustomerList(
  filters?: NetCustomerFilters,
  { counts = false, waits = counts, ...wanted }: Wanted & { counts?: boolean; waits?: boolean } = {},
): Promise<{ customers: Customer[]; isWhole: boolean; isOnlyUnsent?: boolean }> {
  // If the storage fails, not even the edition can be read. The list is empty then.
  if ((await getAppModeOr('offline')) === 'offline')
    return { customers: customersAmong(await listOnPhone(), wanted), isWhole: true };
  const before = await pendingCustomers.list();
  const { value, isAnswered } = await answerOrCached(
    `customers list ${netCustomersCacheKey({ ...filters })}`,
    () => listAllNetCustomers(filters),
    () => cachedCustomers(filters, counts, wanted),
    { waits },
  );
  const isOnlyUnsent = !isAnswered && !allCachedCustomers(filters);
  return { customers: await listed(value, before, wanted), isWhole: isAnswered, isOnlyUnsent };
}

/** Reads the customers for display. Callers may modify the records; that doesn't change what is stored. */
export const getLocalCustomers = async (filters?: NetCustomerFilters): Promise<Customer[]> =>
  (await readCustomerList(filters)).customers;

/**
 * Reads the complete list, for callers that must not mistake a part for the whole. Fails if the phone's storage
 * or the backend can't be read.
 */
export async function readAllCustomers(wanted: Wanted = {}): Promise<Customer[]> {
  if ((await getAppMode()) === 'offline') return customersAmong(await readLocalCustomersCopy(), wanted);
  const before = await pendingCustomers.list();
  const answered = await listAllNetCustomers().catch((error: unknown) => {
    throw isNetworkError(error) ? new Error('客户列表加载失败，请检查网络') : error;
  });
  return listed(answered, before, wanted);
}

/** Finds customers by name or address, ignoring case, or by telephone number as typed. */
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
 * Reads one customer. `isReached` is false while the backend hasn't answered: the customer is then the cached
 * one with the user's changes, or null if it is unknown. Null with `isReached` means that there is no such
 * customer. `map` also finds customers that only the map may show. Set `waits` to wait for the answer if a
 * change depends on it.
 */
export async function readCustomer(
  id: string,
  { waits, ...options }: { map?: string; waits?: boolean } = {},
): Promise<{ customer: Customer | null; isReached: boolean }> {
  if (isLocalOnlyId(id) || (await getAppMode()) === 'offline')
    return { customer: await findOnPhone(id), isReached: true };
  await recordIdsRead();
  const views = isPendingId(presentId(id)) ? await getPendingCreateViews() : [];
  const present = presentId(id);
  if (isPendingId(present))
    return { customer: views.find((view) => view.id === present) ?? null, isReached: true };
  const before = await pendingCustomers.list(isOfRecord(present));
  const { value, isAnswered } = await answerOrCached(
    `customers ${present} ${options.map ?? ''}`,
    () => findNetCustomer(present, options),
    async () =>
      cachedCustomer(present, options) ??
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

/** Returns null if there is no such customer, or if it is unknown while the backend doesn't answer. */
export const getLocalCustomer = async (id: string, options?: { map?: string }): Promise<Customer | null> =>
  (await readCustomer(id, options)).customer;

export const getLocalCustomerById = (id: string): Promise<Customer | null> => getLocalCustomer(id);

/**
 * Returns true only if there is certainly no such customer. Fails if the phone's storage or the backend can't
 * be read. `map` also finds customers that only the map may show.
 */
export async function isCustomerGone(id: string, options: { map?: string } = {}): Promise<boolean> {
  const isMissing = (customers: readonly Customer[]) => !customers.some((customer) => customer.id === id);
  if (isLocalOnlyId(id) || (await getAppMode()) === 'offline')
    return isMissing(await readLocalCustomersCopy());
  await recordIdsRead();
  if (isPendingId(presentId(id)) && !isMissing(await getPendingCreateViews())) return false;
  return isPendingId(presentId(id)) || (await findNetCustomer(presentId(id), options)) === null;
}
