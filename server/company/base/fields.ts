import { badInput } from '../http/refusal';
import { type Store } from './store';
import { type Fields, isFields } from './values';

/**
 * Records keep the fields that users enter in a JSON column, `fields`, under the same names as in responses.
 * Only columns that the service sets or searches are separate.
 */

/** The names under which each field may be sent. */
export type FieldSources = Record<string, readonly string[]>;

/** Converters for fields that aren't stored as sent. */
export type FieldForms = Record<string, (value: unknown) => unknown>;

export const sameNames = (names: readonly string[]): FieldSources =>
  Object.fromEntries(names.map((name) => [name, [name]]));

const isFilled = (value: unknown) => value !== undefined && value !== null && value !== '';

/**
 * Reads a record's fields from a request body. Fields that weren't sent are left out and emptied ones are null,
 * so that the result can be merged into the stored fields. If a field was sent under several names, the first
 * one with a value counts. Objects are rejected, as are lists in fields without a converter.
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

/** Merges changes into the stored fields of a record: null clears a field, a missing one keeps its value. */
export function changedFields(db: Store, table: string, id: string, changes: Fields): Fields {
  const { fields } = db.one<{ fields: string }>(`SELECT fields FROM ${table} WHERE id = ?`, id)!;
  return { ...(JSON.parse(fields) as Fields), ...changes };
}

export const filledOnly = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => isFilled(value)));

/** Replaces missing and empty fields with their defaults. */
export const withDefaults = (fields: Fields, defaults: Fields): Fields => ({
  ...fields,
  ...Object.fromEntries(Object.entries(defaults).filter(([name]) => !isFilled(fields[name]))),
});

/** Returns a list, parsing it if it was sent as JSON text, as in restored backups. */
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

/** Returns the addresses of pictures, which may be texts or objects with a `uri`. */
export const addressesOf = (value: unknown): string[] =>
  listOf(value)
    .map((item) => (typeof item === 'object' && item !== null ? (item as Fields).uri : item))
    .filter((item): item is string => typeof item === 'string' && item !== '');
