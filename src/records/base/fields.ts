/**
 * Records that grew over time carry one thing under several names. These take the first usable one, in the order of
 * the names; they differ in what counts as usable.
 */
export type Fields = Readonly<Record<string, unknown>>;

/** Zero and false are values, empty text is none. */
export const hasValue = (value: unknown): boolean => value != null && value !== '';

function firstWhere(record: Fields, names: readonly string[], usable: (value: unknown) => boolean): unknown {
  for (const name of names) {
    const value = record[name];
    if (usable(value)) return value;
  }
  return undefined;
}

/** Empty text, zero and false are values. */
export const firstPresent = (record: Fields, ...names: string[]): unknown =>
  firstWhere(record, names, (value) => value != null);

/** As `hasValue` tells. */
export const firstGiven = (record: Fields, ...names: string[]): unknown =>
  firstWhere(record, names, hasValue);

/** Empty text, zero and false are no values. */
export const firstFilled = (record: Fields, ...names: string[]): unknown =>
  firstWhere(record, names, Boolean);

/** That as a text; the empty one when no field is filled. */
export const firstText = (record: Fields, ...names: string[]): string =>
  String(firstFilled(record, ...names) ?? '');

/** What is missing reads as the empty text. */
export const trimmedText = (value: unknown): string => (value == null ? '' : String(value).trim());

/** A text, or a number as its digits; anything else reads as the empty text. */
export const plainText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/** Also of a text that is one; null for what is missing or no number. */
export const numberOrNull = (value: unknown): number | null =>
  hasValue(value) && Number.isFinite(Number(value)) ? Number(value) : null;

/** For tables asked with texts from anywhere: "constructor" is in none of them. */
export const lookUp = <Value>(table: Readonly<Record<string, Value>>, key: string): Value | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

/** A change says nothing of the fields that it leaves undefined. */
export const givenFields = <Record extends object>(changes: Record): Record =>
  Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined)) as Record;
