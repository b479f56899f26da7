import { makeId } from '@/core/lib/ids';
import { withoutSealed } from '@/records/base/sealedText';

import {
  belongsTo,
  checkins,
  customers,
  deletedCustomers,
  isWaiting,
  type OfflineCheckin,
  type OfflineCustomer,
  type OfflineVisit,
  visits,
} from './stores';

/** The older lists. Features only read the customers. The rest is offered to them; none calls it. */

export const generateLocalId = (): string => makeId('local', 7);

export const getOfflineCheckins = checkins.read;
export const saveOfflineCheckin = checkins.add;
export const removeOfflineCheckin = (id: string): Promise<void> =>
  checkins.removeWhere((checkin) => checkin.id === id);
export const getUnsyncedCheckins = async (): Promise<OfflineCheckin[]> =>
  (await checkins.read()).filter(isWaiting);
export const clearOfflineCheckins = checkins.clear;

export const getOfflineCustomers = async (): Promise<OfflineCustomer[]> =>
  (await customers.read()).map(withoutSealed);
export const saveOfflineCustomer = customers.add;
export const removeOfflineCustomer = (id: string): Promise<void> =>
  customers.removeWhere((customer) => customer.id === id);
export const getUnsyncedCustomers = async (): Promise<OfflineCustomer[]> =>
  (await customers.read()).filter(isWaiting);
export const clearOfflineCustomers = customers.clear;

export const getDeletedCustomers = deletedCustomers.read;
export const saveDeletedCustomer = deletedCustomers.add;
export const removeDeletedCustomer = (id: string): Promise<void> =>
  deletedCustomers.removeWhere((customer) => customer.id === id || customer.local_id === id);

/**
 * Deletes a customer. With `isOnBackend`, the deletion is recorded, to be sent later. Otherwise the customer is
 * only on the phone, and is removed at once.
 */
export const deleteCustomerOffline = (id: string, isOnBackend: boolean): Promise<void> =>
  isOnBackend
    ? saveDeletedCustomer({ id, deleted_at: new Date().toISOString(), synced: false }).catch(() => undefined)
    : removeOfflineCustomer(id);

export const getOfflineVisits = visits.read;
export const saveOfflineVisit = visits.add;
export const getOfflineVisitsByCustomerId = async (id: string): Promise<OfflineVisit[]> =>
  (await visits.read()).filter(belongsTo(id));
export const removeOfflineVisitsByCustomerId = (id: string): Promise<void> =>
  visits.removeWhere(belongsTo(id));
export const clearOfflineVisits = visits.clear;

export async function getOfflineStats(): Promise<{ pendingCheckins: number; pendingCustomers: number }> {
  const count = async (list: { readSealed(): Promise<{ synced?: boolean }[]> }) =>
    (await list.readSealed()).filter(isWaiting).length;
  return { pendingCheckins: await count(checkins), pendingCustomers: await count(customers) };
}
