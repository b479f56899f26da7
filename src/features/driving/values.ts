import { type FuelRecord, toNumber } from '@/records/driving';

/** The values of a trip as they are read and shown. Trips come from backups too, where any may be missing or a text. */

export const textOf = (value: unknown): string =>
  value == null ? '' : typeof value === 'object' ? JSON.stringify(value) : String(value);

export const yuan = (amount: unknown): string => `¥${toNumber(amount).toFixed(2)}`;

/** The day as it was written: a time behind it moves no trip. */
export const tripDay = ({ record_date }: Partial<Pick<FuelRecord, 'record_date'>>): string =>
  textOf(record_date).split('T')[0]!;

export const receiptsOf = ({ toll_photos }: FuelRecord): string[] =>
  Array.isArray(toll_photos) ? toll_photos.filter((uri) => typeof uri === 'string' && uri !== '') : [];

export const photoOf = (trip: FuelRecord): string => textOf(trip.photo_uri || trip.photo_local_uri);

/** Null for a trip that carries no list of them. */
export const changesOf = ({ change_history }: FuelRecord): Readonly<Record<string, unknown>>[] | null =>
  Array.isArray(change_history)
    ? change_history.map((entry) => Object(entry) as Record<string, unknown>)
    : null;
