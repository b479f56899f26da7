import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { markListsChanged } from '@/records/base/networkListCache';
import type { Visit } from '@/records/base/types';

/** All visits in short, held for the lists and statistics that count them on every load. */
const CACHE_MS = 20_000;

let held: { list: Visit[]; at: number } | null = null;
/** As they were read last, however long ago: for when they cannot be read. */
let last: { list: readonly Visit[] } = { list: [] };
let epoch = 0;

/** Lists tell of the visits: copies of them are old, too. */
export function invalidateVisitsCache(): void {
  held = null;
  epoch++;
  markListsChanged();
}

registerMemoryCache(() => {
  last = { list: [] };
  invalidateVisitsCache();
});

export const visitsReadLast = (): readonly Visit[] => last.list;

export async function cachedVisits(load: () => Promise<Visit[]>, force: boolean): Promise<Visit[]> {
  if (!force && held && Date.now() - held.at < CACHE_MS) return held.list;
  const before = epoch;
  // Taken now: an answer that comes after a sign-out is not for the next user.
  const kept = last;
  const list = await load();
  kept.list = list;
  // What was begun before a change is not kept.
  if (before === epoch) held = { list, at: Date.now() };
  return list;
}
