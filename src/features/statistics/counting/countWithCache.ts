import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { delay } from '@/core/lib/async';
import type { PeopleShown } from '@/records/people/peopleShown';

import { type RecordCache, type Records, Sources } from './sources';

/** Records that fall back on cached ones, if any, when the backend doesn't answer within a second. */
class EarlyRecords implements Records {
  /** Whether some of the records are cached ones, with the backend's answer still pending. */
  isEarly = false;
  readonly viewsOf: Records['viewsOf'];
  readonly legacyCustomers: Records['legacyCustomers'];
  private readonly second = delay(SCREEN_TIMEOUT_MS);

  constructor(private readonly cache: RecordCache) {
    this.viewsOf = cache.viewsOf;
    this.legacyCustomers = cache.legacyCustomers;
  }

  readonly customers = () => this.soon(this.cache.customers(), this.cache.cached.customers);
  readonly visits = () => this.soon(this.cache.visits(true), this.cache.cached.visits);
  readonly leads = () => this.soon(this.cache.leads(true), this.cache.cached.leads);
  readonly reminders = (status?: string) =>
    this.soon(this.cache.reminders(status), () => this.cache.cached.reminders(status));

  private async soon<Found>(answer: Promise<Found>, readCached: () => Promise<Found | null>): Promise<Found> {
    const answered = await Promise.race([answer, this.second]).catch(() => undefined);
    if (answered) return answered;
    const cached = await readCached();
    this.isEarly ||= cached !== null;
    return cached ?? answer;
  }
}

/**
 * Counts the backend's records. While it doesn't answer, `showEarly` gets the figures of the cached records.
 */
export async function countWithCache<Counted>(
  cache: RecordCache,
  people: PeopleShown,
  count: (sources: Sources) => Promise<Counted>,
  showEarly: (counted: Counted) => void,
): Promise<Counted> {
  const sources = new Sources(cache, people);
  if (!people.people.me.isNetwork) return count(sources);
  const records = new EarlyRecords(cache);
  const early = await count(new Sources(records, people));
  if (!records.isEarly) return early;
  showEarly(early);
  return count(sources);
}
