import { isRecord, parseJson } from '@/core/lib/json';
import { type Fields, plainText } from '@/records/base/fields';

/** Models, search services and registries may answer anything: these read it without ever failing. */

export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});

/** The objects of a list; none for what is no list. */
export const itemsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/** A number as its digits, a list of texts joined by commas, anything else empty. */
export const textOf = (value: unknown): string =>
  Array.isArray(value) ? value.map(plainText).filter(Boolean).join(',') : plainText(value);

const FIRST_STRETCH = { object: /\{[^]*?\}/, list: /\[[^]*?\]/ };

/** JSON as a model writes it: bare, in a fenced block, or a flat object or list within prose. */
export function parseLoosely(text: string, wanted: keyof typeof FIRST_STRETCH): unknown {
  const bare = text.replace(/```(json)?\s*/g, '').trim();
  return parseJson(bare) ?? parseJson(FIRST_STRETCH[wanted].exec(bare)?.[0]);
}
