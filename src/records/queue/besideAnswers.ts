import { DAY_MS } from '@/core/lib/dateKeys';
import { grouped } from '@/core/lib/groups';
import { timeOf } from '@/core/lib/moments';

import { isRefusedChange } from './parts';
import { presentId, standsForSave } from './recordIds';
import type { Part, Save } from './saves';
import type { SaveStore } from './store';

/** What waits here, beside the records that the backend answers. */

/**
 * Answers how a record looks to its user, who has saved what waits: with all of that laid over it. A change that was
 * refused is not, and is only told.
 */
export function asSavedIn<Item extends { id: string }>(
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
 * Whether a save of that time may have made this record, although its answer was lost: its user did, for no other save, and
 * not before it. The clocks may differ by hours.
 */
export const mayComeFrom = (
  { id, by, at }: Record<'id' | 'by' | 'at', unknown>,
  time: string,
  account: unknown,
): boolean =>
  !standsForSave(String(id)) && String(by) === String(account) && timeOf(at) >= timeOf(time) - DAY_MS;
