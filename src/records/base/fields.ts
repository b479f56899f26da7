import { parseJson } from '@/core/lib/json';

/**
 * Records that grew over time store the same thing under several names. The `first…` functions return the first
 * usable value, in the order of the names; they differ in what counts as usable.
 */
export type Fields = Readonly<Record<string, unknown>>;

/** Tells whether there is a value. Zero and false count, empty text doesn't. */
export const hasValue = (value: unknown): boolean => value != null && value !== '';

function firstWhere(record: Fields, names: readonly string[], usable: (value: unknown) => boolean): unknown {
  for (const name of names) {
    const value = record[name];
    if (usable(value)) return value;
  }
  return undefined;
}

/** Returns the first value that isn't null or undefined. */
export const firstNonNull = (record: Fields, ...names: string[]): unknown =>
  firstWhere(record, names, (value) => value != null);

/** Returns the first value that passes `hasValue`: neither null nor empty text. */
export const firstNonEmpty = (record: Fields, ...names: string[]): unknown =>
  firstWhere(record, names, hasValue);

/** Returns the first truthy value: empty text, zero and false don't count. */
export const firstTruthy = (record: Fields, ...names: string[]): unknown =>
  firstWhere(record, names, Boolean);

/** Returns the first truthy value as text, or '' if there is none. */
export const firstText = (record: Fields, ...names: string[]): string =>
  String(firstTruthy(record, ...names) ?? '');

/** Converts a value to trimmed text; '' when it is missing. */
export const trimmedText = (value: unknown): string => (value == null ? '' : String(value).trim());

/** Returns text as it is and a number as its digits; '' for anything else. */
export const plainText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/** Reads a boolean, which may also be stored as a number or text. */
export const isSet = (value: unknown): boolean => !['', '0', 'false'].includes(trimmedText(value));

/** Converts a value to a number, numeric text included; null when that isn't possible. */
export const numberOrNull = (value: unknown): number | null =>
  hasValue(value) && Number.isFinite(Number(value)) ? Number(value) : null;

/** Returns a list that is stored as such or as JSON text; null for anything else. */
export function readStoredList(stored: unknown): unknown[] | null {
  // Other text needn't be parsed, which would be slow.
  const list = typeof stored === 'string' && /^\s*\[/.test(stored) ? parseJson(stored) : stored;
  return Array.isArray(list) ? list : null;
}

/** Looks up a key that may be any text, without finding inherited properties like "constructor". */
export const lookUp = <Value>(table: Readonly<Record<string, Value>>, key: string): Value | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

/** Removes undefined fields, which mean "no change". */
export const definedFields = <Record extends object>(changes: Record): Record =>
  Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined)) as Record;
