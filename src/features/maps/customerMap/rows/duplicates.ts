import type { Fields } from '@/records/base/fields';

import { idOf, pickCustomerName, pickCustomerPhone } from './pickers';

/** Removes rows with the same ID. */
export const distinct = <Row extends Fields>(rows: readonly Row[]): Row[] => [
  ...new Map<unknown, Row>(rows.map((row) => [idOf(row) || row, row])).values(),
];

const nameAndPhone = (row: Fields) => `${pickCustomerName(row)} ${pickCustomerPhone(row)}`;

/**
 * Returns the older records that aren't among the customers. Migrated ones have new IDs there, but the same
 * name and phone number.
 */
export function notAmong<Row extends Fields>(customers: readonly Fields[], older: readonly Row[]): Row[] {
  const ids = new Set(customers.map(idOf));
  const known = new Set(customers.map(nameAndPhone));
  return older.filter((row) => !ids.has(idOf(row)) && !known.has(nameAndPhone(row)));
}
