import { isRecord } from '@/core/lib/json';
import { jsonEntry, type JsonEntry } from '@/core/storage/jsonEntry';
import type { Fields } from '@/records/base/fields';

/** Returns the entry for a JSON object of settings, which is null while none is stored. */
export const storedRecord = (key: string): JsonEntry<Fields | null> =>
  jsonEntry<Fields | null>(key, {
    empty: () => null,
    accepts: isRecord,
  });

/**
 * Merges stored settings into the defaults, ignoring values of the wrong type. Fields that have no default are
 * kept.
 */
export function mergeWithDefaults<Settings extends object>(
  defaults: Settings,
  stored: Fields | null,
): Settings {
  const merged: Record<string, unknown> = { ...defaults, ...stored };
  for (const [field, value] of Object.entries(defaults)) {
    if (typeof merged[field] !== typeof value) merged[field] = value;
  }
  return merged as Settings;
}

/** The fields of a record that are switches. */
export type SwitchOf<Settings> = {
  [Field in keyof Settings]: Settings[Field] extends boolean ? Field : never;
}[keyof Settings];
