import { SCREEN_WAITS_MS } from '@/core/backend/apiClient';
import { delay } from '@/core/lib/async';
import type { PeopleShown } from '@/records/people/peopleShown';

import { type Records, type RunCache, Sources } from './sources';

/** The same records, but after a second without an answer those that the phone holds, if any. */
class EarlyRecords implements Records {
  /** Some are those of the phone, and the backend's are still awaited. */
  isEarly = false;
  readonly viewsOf: Records['viewsOf'];
  readonly keptApartFrom: Records['keptApartFrom'];
  private readonly second = delay(SCREEN_WAITS_MS);

  constructor(private readonly cache: RunCache) {
    this.viewsOf = cache.viewsOf;
    this.keptApartFrom = cache.keptApartFrom;
  }

  readonly customers = () => this.soon(this.cache.customers(), this.cache.held.customers);
  readonly visits = () => this.soon(this.cache.visits(true), this.cache.held.visits);
  readonly leads = () => this.soon(this.cache.leads(true), this.cache.held.leads);
  readonly reminders = (status?: string) =>
    this.soon(this.cache.reminders(status), () => this.cache.held.reminders(status));

  private async soon<Found>(answer: Promise<Found>, readHeld: () => Promise<Found | null>): Promise<Found> {
    const answered = await Promise.race([answer, this.second]).catch(() => undefined);
    if (answered) return answered;
    const held = await readHeld();
    this.isEarly ||= held !== null;
    return held ?? answer;
  }
}

/** Counts what the backend answers; while it does not, `showEarly` gets what is counted of the records on the phone. */
export async function countSoon<Counted>(
  cache: RunCache,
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
