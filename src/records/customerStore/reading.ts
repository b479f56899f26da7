import { normNetCustomer } from '../customerMapping';
import { getNetCustomer, type NetCustomerFilters } from '../networkCustomers';
import { getPendingCreateViews, isNetworkError, pendingCustomers, presentId } from '../pendingQueue';
import type { Customer, NetCustomerBody } from '../types';
import { listAllNetCustomers } from './onBackend';
import { isDeviceOnlyId, isDraftLike, isOffline, isPendingId } from './origin';
import { readLocalCustomersCopy } from './storedList';

/** With what waits to be sent for it laid over: to the user it is saved. */
function asSaved(customer: Customer, waiting: NetCustomerBody | undefined): Customer {
  if (!waiting || Object.keys(waiting).length === 0) return { ...customer };
  return { ...normNetCustomer({ ...customer, ...waiting, id: customer.id }), _pendingSync: true };
}

async function waitingUpdates(): Promise<Map<string, NetCustomerBody>> {
  const updates = await pendingCustomers.list(({ op }) => op === 'update');
  return new Map(updates.map(({ id, payload }) => [id, payload]));
}

async function listOnPhone(): Promise<Customer[]> {
  try {
    return await readLocalCustomersCopy();
  } catch (error) {
    console.error('获取本地客户失败:', error);
    return [];
  }
}

const drafts = async () => (await listOnPhone()).filter(isDraftLike);

/**
 * Offline the filters are not used; in the network edition drafts and what waits to be made are shown whatever the
 * filters say. Callers may change the records they get; nothing is stored by that.
 */
export async function getLocalCustomers(filters?: NetCustomerFilters): Promise<Customer[]> {
  // A store that cannot even tell the edition has no list to show either.
  if (await isOffline().catch(() => true)) return listOnPhone();
  try {
    const customers = await listAllNetCustomers(filters);
    const waiting = await waitingUpdates();
    const saved = customers.map((customer) => asSaved(customer, waiting.get(customer.id)));
    return [...(await getPendingCreateViews()), ...(await drafts()), ...saved];
  } catch (error) {
    if (!isNetworkError(error)) throw error;
    return [...(await drafts()), ...(await getPendingCreateViews())];
  }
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
    const customer = normNetCustomer(await getNetCustomer(present, options));
    return customer && asSaved(customer, (await waitingUpdates()).get(present));
  } catch {
    return null;
  }
}

/** Also finds drafts, which the network edition keeps on the phone. */
export const getLocalCustomerById = async (id: string): Promise<Customer | null> =>
  isDeviceOnlyId(id) ? findOnPhone(id) : getLocalCustomer(id);
