/** Fields of a body, a row or an answer. */
export type Fields = Record<string, unknown>;

const camel = (key: string) =>
  key.replace(/(?<=[a-zA-Z0-9])_+([a-zA-Z0-9])/g, (_, letter: string) => letter.toUpperCase());
const snake = (key: string) => key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The record with camel-case names. Where a field comes in both spellings, the camel-case one wins. */
export function camelKeys(record: Fields): Fields {
  const entries = Object.entries(record);
  return Object.fromEntries([
    ...entries.filter(([key]) => camel(key) !== key).map(([key, value]) => [camel(key), value] as const),
    ...entries.filter(([key]) => camel(key) === key),
  ]);
}

/** Every field under its camel-case and its snake-case name, for answers that callers read in either spelling. */
export function bothSpellings(record: Fields): Fields {
  const answer: Fields = {};
  for (const [key, value] of Object.entries(record)) {
    answer[camel(key)] = value;
    answer[snake(key)] = value;
  }
  return answer;
}

/** A text without blanks around it; a number as text. Null for an empty text and for anything else. */
export function textOf(value: unknown): string | null {
  if (typeof value === 'number') return String(value);
  return typeof value === 'string' ? value.trim() || null : null;
}

/** A finite number, also when sent as text. */
export function numberOf(value: unknown): number | null {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/** A yes or no, also when sent as 1, 0 or text. */
export function flagOf(value: unknown): boolean | null {
  if (value === true || value === 1 || value === '1' || value === 'true') return true;
  if (value === false || value === 0 || value === '0' || value === 'false') return false;
  return null;
}

/** The texts of a list; anything else in it is left out. */
export const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(textOf).filter((text) => text !== null) : [];
