import { badInput } from '../http/refusal';
import { type Store } from './store';
import { type Fields, isFields } from './values';

/**
 * Records that people fill in keep what was typed in one JSON column, `fields`, under the names they are answered
 * with. Beside it stand only columns that the service sets or searches.
 */

/** For every field the names it may come under. */
export type FieldSources = Record<string, readonly string[]>;

/** How some fields are kept; all others stay as they were sent. */
export type FieldForms = Record<string, (value: unknown) => unknown>;

export const sameNames = (names: readonly string[]): FieldSources =>
  Object.fromEntries(names.map((name) => [name, [name]]));

const isFilled = (value: unknown) => value !== undefined && value !== null && value !== '';

/**
 * What a body says about a record: fields it doesn't mention are left out, emptied ones are null, so that the result
 * can be laid over the present fields. Of several names for one field the first with a value counts. No
 * field is an object, and only one with a form of its own may be a list.
 */
export function readFields(body: Fields, sources: FieldSources, forms: FieldForms = {}): Fields {
  const read: Fields = {};
  for (const [field, names] of Object.entries(sources)) {
    const sent = names.filter((name) => body[name] !== undefined);
    if (!sent.length) continue;
    const value = sent.map((name) => body[name]).find(isFilled) ?? null;
    if (isFields(value) || (Array.isArray(value) && !forms[field]))
      throw badInput(`字段 ${field} 的格式不正确`);
    read[field] = value !== null && forms[field] ? forms[field](value) : value;
  }
  return read;
}

/** The typed fields of a stored record with changes laid over them: null clears one, what is not mentioned stays. */
export function changedFields(db: Store, table: string, id: string, changes: Fields): Fields {
  const { fields } = db.one<{ fields: string }>(`SELECT fields FROM ${table} WHERE id = ?`, id)!;
  return { ...(JSON.parse(fields) as Fields), ...changes };
}

export const filledOnly = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => isFilled(value)));

/** Fields that are never empty: one that is left out or emptied has its default. */
export const withDefaults = (fields: Fields, defaults: Fields): Fields => ({
  ...fields,
  ...Object.fromEntries(Object.entries(defaults).filter(([name]) => !isFilled(fields[name]))),
});

/** A list, also when it comes as JSON text, as in restored backups. */
function listOf(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  if (typeof value !== 'string') return [];
  try {
    const parsed: unknown = JSON.parse(value);
    return Array.isArray(parsed) ? parsed : [];
  } catch {
    return [];
  }
}

/** Addresses of pictures, also when they come as objects with their address in `uri`. */
export const addressesOf = (value: unknown): string[] =>
  listOf(value)
    .map((item) => (typeof item === 'object' && item !== null ? (item as Fields).uri : item))
    .filter((item): item is string => typeof item === 'string' && item !== '');
