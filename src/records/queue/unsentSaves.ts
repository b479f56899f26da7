import { DAY_MS } from '@/core/lib/dateKeys';
import { grouped } from '@/core/lib/groups';
import { timeOf } from '@/core/lib/moments';

import { isRefusedChange } from './parts';
import { presentId, wasCreatedHere } from './recordIds';
import type { Part, Save } from './saves';
import type { SaveStore } from './store';

/** Combines unsent saves with the records that the backend returns. */

/**
 * Returns a function that applies unsent saves to a record, so that users see it as they have saved it. Refused
 * changes aren't applied, only reported in `_refused`.
 */
export function withUnsentSaves<Item extends { id: string }>(
  store: SaveStore,
  saves: readonly Save[],
  withPart: (record: Item, part: Part) => Item,
): (record: Item) => Item {
  const byRecord = grouped(saves, ({ id }) => presentId(id));
  const withSave = (before: Item, save: Save): Item => {
    const after = isRefusedChange(save) ? before : save.parts.reduce(withPart, before);
    if (save.refused !== undefined) return { ...after, _refused: save.refused };
    return store.staysHere(save) ? after : { ...after, _pendingSync: true };
  };
  return (record) => (byRecord.get(presentId(record.id)) ?? []).reduce(withSave, { ...record });
}

/**
 * Tells whether a record may have been created by a save of this time whose answer was lost: it has the same
 * author, belongs to no other save, and isn't older. Clocks may differ by hours, so a day is allowed for that.
 */
export const mayComeFrom = (
  { id, by, at }: Record<'id' | 'by' | 'at', unknown>,
  time: string,
  account: unknown,
): boolean =>
  !wasCreatedHere(String(id)) && String(by) === String(account) && timeOf(at) >= timeOf(time) - DAY_MS;
