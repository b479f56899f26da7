/** Fields of a request body, database row or response. */
export type Fields = Record<string, unknown>;

const camel = (key: string) =>
  key.replace(/(?<=[a-zA-Z0-9])_+([a-zA-Z0-9])/g, (_, letter: string) => letter.toUpperCase());
const snake = (key: string) => key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Converts the keys to camel case. If a field exists in both spellings, the camel-case one wins. */
export function camelKeys(record: Fields): Fields {
  const entries = Object.entries(record);
  return Object.fromEntries([
    ...entries.filter(([key]) => camel(key) !== key).map(([key, value]) => [camel(key), value] as const),
    ...entries.filter(([key]) => camel(key) === key),
  ]);
}

/** Returns every field under its camel-case and its snake-case name, since clients read either. */
export function bothSpellings(record: Fields): Fields {
  const answer: Fields = {};
  for (const [key, value] of Object.entries(record)) {
    answer[camel(key)] = value;
    answer[snake(key)] = value;
  }
  return answer;
}

/** Returns the trimmed text, or a number as text; null for an empty text and any other value. */
export function textOf(value: unknown): string | null {
  if (typeof value === 'number') return String(value);
  return typeof value === 'string' ? value.trim() || null : null;
}

/** Converts a number or numeric text to a number; null if that isn't possible. */
export function numberOf(value: unknown): number | null {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/** Converts a boolean, 1, 0 or their text to a boolean; null for any other value. */
export function flagOf(value: unknown): boolean | null {
  if (value === true || value === 1 || value === '1' || value === 'true') return true;
  if (value === false || value === 0 || value === '0' || value === 'false') return false;
  return null;
}

/** Returns the non-empty texts of a list. */
export const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(textOf).filter((text) => text !== null) : [];
