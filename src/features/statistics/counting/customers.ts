import { breather } from '@/core/lib/async';
import { getAppModeOr } from '@/core/session/connectionMode';
import { firstText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { readCustomerList, readCustomerOutlines } from '@/records/customers';
import { getOfflineCustomers } from '@/records/older/offlineCache';
import { needsAddress } from '@/records/vocabulary/places';

/** Of several with one id the first; those without an id all stay. */
export function eachOnce<Item extends { id?: unknown }>(records: readonly Item[]): Item[] {
  const ids = new Set<string>();
  return records.filter(({ id }) => !id || (!ids.has(String(id)) && ids.add(String(id))));
}

export interface CountedCustomers {
  customers: readonly Customer[];
  /** False without an answer: then the backend's customers are those that it has answered before. */
  isWhole: boolean;
}

/** The customers of the edition, each id once. */
export async function readCountedCustomers({ waits = true } = {}): Promise<CountedCustomers> {
  const { customers, isWhole } = await readCustomerList(undefined, { counts: true, waits });
  return { customers: eachOnce(customers), isWhole };
}

/**
 * The phone's own customers without their personal data, which take seconds to decrypt after a start; null once that is
 * done. `withPlaces` adds the address of each whose region nothing else tells.
 */
export async function readCountedOutlines({ withPlaces = false } = {}): Promise<CountedCustomers | null> {
  const found =
    (await getAppModeOr('network')) === 'offline' && (await readCustomerOutlines().catch(() => null));
  if (!found) return null;
  const customers = eachOnce(found.outlines);
  const breathe = breather();
  for (const customer of withPlaces ? customers : []) {
    if (!needsAddress(firstText(customer, 'route'))) continue;
    customer.address = found.glance(customer).address;
    await breathe();
  }
  return { customers, isWhole: true };
}

/** Those that an older version kept apart, unless they are among the customers. */
export async function readCustomersKeptApart(customers: readonly Customer[]): Promise<Customer[]> {
  const kept = await getOfflineCustomers();
  if (kept.length === 0) return [];
  const ids = new Set(customers.map(({ id }) => id));
  return eachOnce(kept).filter(({ id }) => !id || !ids.has(id));
}
