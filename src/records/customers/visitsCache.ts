import { clearNetListCache, fetchNetListCached } from '@/records/base/answers/networkListCache';
import type { Visit } from '@/records/base/types';

/** All visits in short, held for the lists and statistics that count them on every load. */
export const cachedVisits = (load: () => Promise<Visit[]>): Promise<Visit[]> =>
  fetchNetListCached('visits', '', load);

/** Lists tell of the visits: copies of them are old, too. */
export const invalidateVisitsCache = (): void => clearNetListCache('visits');
