import { breather } from '@/core/lib/async';
import { getAppModeOr } from '@/core/session/connectionMode';
import { firstText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { readCustomerList, readCustomerOutlines } from '@/records/customers';
import { getOfflineCustomers } from '@/records/older/offlineCache';
import { needsAddress } from '@/records/vocabulary/places';

/** Removes duplicate ids, keeping the first record. Records without an id all stay. */
export function uniqueById<Item extends { id?: unknown }>(records: readonly Item[]): Item[] {
  const ids = new Set<string>();
  return records.filter(({ id }) => !id || (!ids.has(String(id)) && ids.add(String(id))));
}

export interface CountedCustomers {
  customers: readonly Customer[];
  /** False when the backend didn't answer and these are its cached customers. */
  isWhole: boolean;
}

/** Reads the customers of the active edition, without duplicates. */
export async function readCountedCustomers({ waits = true } = {}): Promise<CountedCustomers> {
  const { customers, isWhole } = await readCustomerList(undefined, { counts: true, waits });
  return { customers: uniqueById(customers), isWhole };
}

/**
 * Reads the phone's own customers without their personal data, which takes seconds to decrypt after a start.
 * Returns null when the whole list is as quick to read, and in the network edition. `withPlaces` adds the
 * address where the region can't be told without it.
 */
export async function readCountedOutlines({ withPlaces = false } = {}): Promise<CountedCustomers | null> {
  const found =
    (await getAppModeOr('network')) === 'offline' && (await readCustomerOutlines().catch(() => null));
  if (!found) return null;
  const customers = uniqueById(found.outlines);
  const breathe = breather();
  for (const customer of withPlaces ? customers : []) {
    if (!needsAddress(firstText(customer, 'route'))) continue;
    customer.address = found.decryptForSearch(customer).address;
    await breathe();
  }
  return { customers, isWhole: true };
}

/** Reads the customers that an older version stored separately, leaving out those already in `customers`. */
export async function readLegacyCustomers(customers: readonly Customer[]): Promise<Customer[]> {
  const legacy = await getOfflineCustomers();
  if (legacy.length === 0) return [];
  const ids = new Set(customers.map(({ id }) => id));
  return uniqueById(legacy).filter(({ id }) => !id || !ids.has(id));
}
