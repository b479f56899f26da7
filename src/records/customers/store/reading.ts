import { SEARCHED } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { isNetworkError, isOfRecord, presentId } from '@/records/queue';

import { normNetCustomer } from '../customerMapping';
import { getNetCustomer, isNetCustomerGone, type NetCustomerFilters } from '../networkCustomers';
import { pendingCustomers } from '../pendingQueue';
import { getPendingCreateViews, readWaitingCustomers } from '../waiting';
import { listAllNetCustomers } from './onBackend';
import { isLocalOnlyId, isDraftLike, isOffline, isPendingId, isUnsentId } from './origin';
import { readLocalCustomersCopy } from './storedList';

async function listOnPhone(): Promise<Customer[]> {
  try {
    return await readLocalCustomersCopy();
  } catch (error) {
    console.error('获取本地客户失败:', error);
    return [];
  }
}

/** One that was completed is shown as what became of it. */
async function drafts(): Promise<Customer[]> {
  const completed = new Set((await pendingCustomers.list()).map(({ draft }) => draft));
  return (await listOnPhone()).filter(
    (customer) =>
      isDraftLike(customer) && !completed.has(customer.id) && presentId(customer.id) === customer.id,
  );
}

/**
 * Offline the filters are not used; in the network edition drafts and what waits to be made are shown whatever the
 * filters say. `isWhole` is false when the backend could not be reached: then its customers are those of `known`, as
 * they were answered before, with what the user has changed since.
 */
export async function readCustomerList(
  filters?: NetCustomerFilters,
  known: readonly Customer[] = [],
): Promise<{ customers: Customer[]; isWhole: boolean }> {
  // A store that cannot even tell the edition has no list to show either.
  if (await isOffline().catch(() => true)) return { customers: await listOnPhone(), isWhole: true };
  const before = await pendingCustomers.list();
  try {
    const answered = await listAllNetCustomers(filters);
    const { made, asSaved, isMade } = await readWaitingCustomers(before);
    const saved = answered.filter((customer) => !isMade(customer)).map(asSaved);
    return { customers: [...made, ...(await drafts()), ...saved], isWhole: true };
  } catch (error) {
    if (!isNetworkError(error)) throw error;
    const { made, asSaved } = await readWaitingCustomers();
    const saved = known.filter(({ id }) => !isUnsentId(id)).map(asSaved);
    return { customers: [...(await drafts()), ...made, ...saved], isWhole: false };
  }
}

/** Callers may change the records they get; nothing is stored by that. */
export const getLocalCustomers = async (filters?: NetCustomerFilters): Promise<Customer[]> =>
  (await readCustomerList(filters)).customers;

/** For whoever must not take a part for the whole: fails where the phone or the backend cannot be read. */
export async function readAllCustomers(): Promise<Customer[]> {
  if (await isOffline()) return readLocalCustomersCopy();
  const { customers, isWhole } = await readCustomerList();
  if (!isWhole) throw new Error('客户列表加载失败，请检查网络');
  return customers;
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

/** Null when it cannot be read. `map` asks for a customer that only the map may show. */
export async function getLocalCustomer(id: string, options: { map?: string } = {}): Promise<Customer | null> {
  if (await isOffline()) return findOnPhone(id);
  const present = presentId(id);
  if (isPendingId(present)) {
    const view = (await getPendingCreateViews()).find((customer) => customer.id === present);
    // It may have been sent meanwhile.
    return view ?? (presentId(id) === present ? null : getLocalCustomer(id, options));
  }
  try {
    const before = await pendingCustomers.list(isOfRecord(present));
    const customer = normNetCustomer(await getNetCustomer(present, options));
    return customer && (await readWaitingCustomers(before)).asSaved(customer);
  } catch {
    return null;
  }
}

/** A customer that was read before, with what the user has changed since without network. */
export const withWaitingChanges = async (customer: Customer): Promise<Customer> =>
  (await isOffline()) ? customer : (await readWaitingCustomers()).asSaved(customer);

/** Also finds drafts, which the network edition keeps on the phone. */
export const getLocalCustomerById = async (id: string): Promise<Customer | null> =>
  isLocalOnlyId(id) ? findOnPhone(id) : getLocalCustomer(id);

/**
 * True only when there surely is no such customer: fails where the phone or the backend cannot tell. `map` also finds
 * one that only the map may show.
 */
export async function isCustomerGone(id: string, sight: { map?: string } = {}): Promise<boolean> {
  const isMissing = (customers: readonly Customer[]) => !customers.some((customer) => customer.id === id);
  if (isLocalOnlyId(id) || (await isOffline())) return isMissing(await readLocalCustomersCopy());
  if (isPendingId(presentId(id)) && !isMissing(await getPendingCreateViews())) return false;
  // It may have been sent meanwhile.
  return isPendingId(presentId(id)) || isNetCustomerGone(presentId(id), sight);
}
