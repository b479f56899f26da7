import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { forgetAnswers } from '@/records/base/answers/lateAnswers';
import { markListsChanged } from '@/records/base/answers/networkListCache';
import type { Visit } from '@/records/base/types';

/** All visits in short, held for the lists and statistics that count them on every load. */
const CACHE_MS = 20_000;

let held: { list: Visit[]; at: number } | null = null;
let epoch = 0;

/** Lists tell of the visits: copies of them are old, too. */
export function invalidateVisitsCache(): void {
  held = null;
  epoch++;
  forgetAnswers('visits');
  markListsChanged();
}

registerMemoryCache(invalidateVisitsCache);

export async function cachedVisits(load: () => Promise<Visit[]>): Promise<Visit[]> {
  if (held && Date.now() - held.at < CACHE_MS) return held.list;
  const before = epoch;
  const list = await load();
  // What was begun before a change is not kept.
  if (before === epoch) held = { list, at: Date.now() };
  return list;
}
