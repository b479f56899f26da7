import { isRecord, parseJson } from '@/core/lib/json';
import { type Fields, plainText } from '@/records/base/fields';

/**
 * Functions for reading the answers of models, search services and registries. They accept any value and never
 * fail.
 */

export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});

/** Returns the objects in a list; empty when it isn't a list. */
export const itemsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/** Returns text and numbers as text, and lists joined with commas. Anything else becomes an empty string. */
export const textOf = (value: unknown): string =>
  Array.isArray(value) ? value.map(plainText).filter(Boolean).join(',') : plainText(value);

const FIRST_STRETCH = { object: /\{[^]*?\}/, list: /\[[^]*?\]/ };

/**
 * Parses JSON as written by a model: bare, in a fenced block, or as a flat object or list within other text.
 */
export function parseLoosely(text: string, wanted: keyof typeof FIRST_STRETCH): unknown {
  const bare = text.replace(/```(json)?\s*/g, '').trim();
  return parseJson(bare) ?? parseJson(FIRST_STRETCH[wanted].exec(bare)?.[0]);
}
