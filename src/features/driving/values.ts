import { type FuelRecord, toNumber } from '@/records/driving';

/**
 * Reads and formats the values of a trip. Trips also come from backups, where any value may be missing or a
 * string.
 */

export const textOf = (value: unknown): string =>
  value == null ? '' : typeof value === 'object' ? JSON.stringify(value) : String(value);

export const yuan = (amount: unknown): string => `¥${toNumber(amount).toFixed(2)}`;

/** Returns the day as written, ignoring a time, which could move the trip to another day. */
export const tripDay = ({ record_date }: Partial<Pick<FuelRecord, 'record_date'>>): string =>
  textOf(record_date).split('T')[0]!;

export const receiptsOf = ({ toll_photos }: FuelRecord): string[] =>
  Array.isArray(toll_photos) ? toll_photos.filter((uri) => typeof uri === 'string' && uri !== '') : [];

export const photoOf = (trip: FuelRecord): string => textOf(trip.photo_uri || trip.photo_local_uri);

/** Returns the change history; null for a trip without one. */
export const changesOf = ({ change_history }: FuelRecord): Readonly<Record<string, unknown>>[] | null =>
  Array.isArray(change_history)
    ? change_history.map((entry) => Object(entry) as Record<string, unknown>)
    : null;
