import { answeredRecords } from '@/records/base/answers/answeredRecords';
import type { Customer } from '@/records/base/types';

/** Customers as the backend last sent them. Without signal, screens show these. */
export const answeredCustomers = answeredRecords<Customer>();
/** Customers as last sent for the map, which also shows other people's, without their details. */
export const answeredOnMap = answeredRecords<Customer>();

export function noteGone(ids: readonly string[]): void {
  answeredCustomers.noteGone(ids);
  answeredOnMap.noteGone(ids);
}

/**
 * Returns null for a customer that is gone or unknown. With `map`, also finds customers that only the map may
 * show.
 */
export const answeredCustomer = (id: string, { map }: { map?: string } = {}): Customer | null =>
  answeredCustomers.find(id) ?? (map ? answeredOnMap.find(id) : null) ?? null;

/**
 * Returns all known customers, or null if there are none yet. With `map`, customers that are also in the lists
 * come with all their details.
 */
export function allAnswered({ map }: { map?: string } = {}): readonly Customer[] | null {
  const onMap = map ? answeredOnMap.all() : null;
  return onMap?.map((customer) => answeredCustomers.find(customer.id) ?? customer) ?? answeredCustomers.all();
}
