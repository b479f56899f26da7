import { recordCache } from '@/records/base/answers/recordCache';
import type { Customer } from '@/records/base/types';

/** Customers as the backend last sent them. Without signal, screens show these. */
export const customerCache = recordCache<Customer>();
/** Customers as last sent for the map, which also shows other people's, without their details. */
export const mapCustomerCache = recordCache<Customer>();

export function noteGone(ids: readonly string[]): void {
  customerCache.noteGone(ids);
  mapCustomerCache.noteGone(ids);
}

/**
 * Returns null for a customer that is gone or unknown. With `map`, also finds customers that only the map may
 * show.
 */
export const cachedCustomer = (id: string, { map }: { map?: string } = {}): Customer | null =>
  customerCache.find(id) ?? (map ? mapCustomerCache.find(id) : null) ?? null;

/**
 * Returns all known customers, or null if there are none yet. With `map`, customers that are also in the lists
 * come with all their details.
 */
export function allCachedCustomers({ map }: { map?: string } = {}): readonly Customer[] | null {
  const onMap = map ? mapCustomerCache.all() : null;
  return onMap?.map((customer) => customerCache.find(customer.id) ?? customer) ?? customerCache.all();
}
