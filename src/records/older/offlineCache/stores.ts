import { jsonList } from '@/core/storage/jsonEntry';
import { removeEntries } from '@/core/storage/textEntry';
import { decryptList, encryptList } from '@/records/base/piiCrypto';
import type { Customer } from '@/records/base/types';

import { note, report } from './notes';

/** Lists of customers, check-ins and visits that were created offline, and of customers deleted offline. */

interface Waiting {
  id: string;
  /** The record is on the backend already. */
  synced?: boolean;
}

export interface OfflineCustomer extends Customer {
  synced?: boolean;
  /**
   * Set while only part of the customer has been sent: its id on the backend, and the number of visits that
   * have arrived.
   */
  sent?: { id: string; visits: number };
}

export interface OfflineCheckin extends Waiting {
  [field: string]: unknown;
}

export interface OfflineVisit {
  /** The phone's id of the customer. */
  customer_local_id: string;
  [field: string]: unknown;
}

interface DeletedCustomer extends Waiting {
  local_id?: string;
  /** ISO time. */
  deleted_at: string;
}

export const isWaiting = ({ synced }: { synced?: boolean }): boolean => !synced;

/** Encrypts and decrypts the personal fields of a list. */
interface Encryption<Item> {
  seal: (list: Item[]) => Promise<Item[]>;
  open: (list: Item[]) => Promise<Item[]>;
}

/**
 * Unreadable text counts as an empty list, and is replaced by the next change. If reading fails, nothing is
 * changed.
 */
function storedList<Item>(key: string, name: string, encryption?: Encryption<Item>) {
  const { seal, open } = encryption ?? { seal: async (list: Item[]) => list, open: async (list) => list };
  const list = jsonList<Item>(key, { unreadableIsEmpty: true });
  const change = async (work: (items: Item[]) => Item[]): Promise<void> => {
    await list.change(async (items) => seal(work(items)));
  };
  /** Reads the list as stored, which is enough to count entries and compare ids. */
  const readSealed = () =>
    jsonList<Item>(key)
      .readStrict()
      .catch((error: unknown): Item[] => {
        note(`get ${name}s`)(error);
        return [];
      });
  return {
    key,
    readSealed,
    read: async (): Promise<Item[]> => open(await readSealed()),
    /** Fails if the storage can't be read. */
    readStrict: async (): Promise<Item[]> => open(await list.readStrict()),
    change,
    add: (item: Item) => change((items) => [...items, item]).catch(report(`save ${name}`)),
    removeWhere: (passes: (item: Item) => boolean) =>
      change((items) => items.filter((item) => !passes(item))).catch(note(`remove ${name}`)),
    clear: () => list.remove().catch(note(`clear ${name}s`)),
  };
}

export const checkins = storedList<OfflineCheckin>('offline_checkins', 'offline checkin');
export const customers = storedList<OfflineCustomer>('offline_customers', 'offline customer', {
  seal: encryptList,
  open: decryptList,
});
export const deletedCustomers = storedList<DeletedCustomer>('offline_deleted_customers', 'deleted customer');
export const visits = storedList<OfflineVisit>('offline_visits', 'offline visit');

/** Removes all these lists when the phone is wiped. Fails if that isn't possible. */
export const removeOlderRecords = (): Promise<void> =>
  removeEntries(customers, deletedCustomers, visits, checkins);

export const belongsTo =
  (customerId: string) =>
  (visit: OfflineVisit): boolean =>
    visit.customer_local_id === customerId;
