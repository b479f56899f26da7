import { jsonEntry } from '@/core/storage/jsonEntry';
import type { Fields } from '@/records/base/fields';

import type { MapScopeChoice } from './levels';

/** Whose records a map is limited to. Older versions stored "group" as "own_group". */
export interface ScopeSelection {
  scope: MapScopeChoice | 'own_group';
  groupIds: readonly string[];
  teamIds: readonly string[];
}

export const EVERYTHING: ScopeSelection = { scope: 'all', groupIds: [], teamIds: [] };

function scopeIn(stored: unknown): ScopeSelection['scope'] {
  switch (stored) {
    case 'self':
    case 'groupUser':
    case 'user':
    case 'mygroup':
      return 'mygroup';
    case 'group':
    case 'own_group':
    case 'team':
      return stored;
    default:
      return 'all';
  }
}

/** Returns the ids of a list, or the single id that older versions stored. */
const idsIn = (list: unknown, one: unknown): string[] =>
  (Array.isArray(list) ? list : [one]).filter(Boolean).map(String);

/** Returns functions that read and write the selection of a map, under its own key. They never fail. */
export function storedScopeSelection(key: string) {
  const entry = jsonEntry<Fields | null>(key, {
    empty: () => null,
    accepts: (value) => typeof value === 'object',
  });
  return {
    /** Returns the selection; null when none is stored, or none that can be read. */
    async read(): Promise<ScopeSelection | null> {
      const stored = await entry.read();
      if (!stored) return null;
      const { scope, groupIds, groupId, teamIds, teamId } = stored;
      return { scope: scopeIn(scope), groupIds: idsIn(groupIds, groupId), teamIds: idsIn(teamIds, teamId) };
    },
    write: (selection: ScopeSelection): Promise<void> => entry.write({ ...selection }).catch(() => undefined),
  };
}

/** Changes the scope. Selected groups or teams are kept only if they belong to the new scope. */
export const withScope = ({ groupIds, teamIds }: ScopeSelection, scope: MapScopeChoice): ScopeSelection => ({
  scope,
  groupIds: scope === 'group' ? groupIds : [],
  teamIds: scope === 'team' ? teamIds : [],
});
