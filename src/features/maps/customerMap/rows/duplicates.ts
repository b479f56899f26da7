import type { Fields } from '@/records/base/fields';

import { idOf, pickCustomerName, pickCustomerPhone } from './pickers';

/** Each customer once. Only the id tells them apart. */
export const distinct = <Row extends Fields>(rows: readonly Row[]): Row[] => [
  ...new Map<unknown, Row>(rows.map((row) => [idOf(row) || row, row])).values(),
];

const nameAndPhone = (row: Fields) => `${pickCustomerName(row)} ${pickCustomerPhone(row)}`;

/** Older records that are not among the customers. Those taken over have new ids there, but their names and numbers. */
export function notAmong<Row extends Fields>(customers: readonly Fields[], older: readonly Row[]): Row[] {
  const ids = new Set(customers.map(idOf));
  const known = new Set(customers.map(nameAndPhone));
  return older.filter((row) => !ids.has(idOf(row)) && !known.has(nameAndPhone(row)));
}
