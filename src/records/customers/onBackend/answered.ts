import { answeredRecords } from '@/records/base/answers/answeredRecords';
import type { Customer } from '@/records/base/types';

/** Customers as the backend has last answered them: without signal, screens show these. */
export const answeredCustomers = answeredRecords<Customer>();
/** The map also gets other people's customers, without their details. */
export const answeredOnMap = answeredRecords<Customer>();

export function noteGone(ids: readonly string[]): void {
  answeredCustomers.noteGone(ids);
  answeredOnMap.noteGone(ids);
}

/** Null for one that is gone, or that the backend has not spoken of. `map` also knows those that only the map may show. */
export const answeredCustomer = (id: string, { map }: { map?: string } = {}): Customer | null =>
  answeredCustomers.find(id) ?? (map ? answeredOnMap.find(id) : null) ?? null;

/** Null when nothing is known. To the map its own customers are as the lists know them. */
export function allAnswered({ map }: { map?: string } = {}): readonly Customer[] | null {
  const onMap = map ? answeredOnMap.all() : null;
  return onMap?.map((customer) => answeredCustomers.find(customer.id) ?? customer) ?? answeredCustomers.all();
}
