import { positionOf } from '@/core/location/positionOf';
import { withTimeout } from '@/core/lib/async';
import { jsonRecord } from '@/core/storage/jsonEntry';
import type { Fields } from '@/records/base/fields';

import { addressInRegion } from '../../addresses';
import { textOf } from '../../fields';
import { geocodeForms, type MapPosition } from '../../geocoding';
import { type MapCustomer, pickAddress, pickRegion } from './pickers';

type Positions = Readonly<Record<string, MapPosition | null>>;

/** Positions by geocoded text; null if the geocoder doesn't know it. Entries never expire. */
const storedPositions = jsonRecord<Positions>('geocode_cache_v2');

const STEP = 4;
const LOOKUP_MS = 12_000;
/** Minimum time between calls of `onNews`, since each makes the map filter and redraw. */
const NEWS_GAP_MS = 1_000;

export const ownPosition = (row: Fields) => positionOf(row.latitude ?? row.lat, row.longitude ?? row.lng);
const queryOf = (row: Fields) => addressInRegion(pickAddress(row), pickRegion(row)) || pickRegion(row);

/** Adds positions to the rows of one load: their own or, if the phone geocodes, those of their addresses. */
export class Placing {
  private readonly known: Map<string, MapPosition | null>;
  /** Results of this load that aren't stored yet. */
  private news: Record<string, MapPosition | null> = {};
  private isStopped = false;

  private constructor(stored: Positions) {
    this.known = new Map(Object.entries(stored));
  }

  static begin = async (geocodesOnPhone: boolean): Promise<Placing> =>
    new Placing(geocodesOnPhone ? await storedPositions.read() : {});

  /** Returns the rows whose position is known by now, in their order. */
  placed(rows: readonly Fields[]): MapCustomer[] {
    return rows.flatMap((row) => {
      const known = this.known.get(queryOf(row));
      const position = ownPosition(row) ?? positionOf(known?.lat, known?.lng);
      if (!position) return [];
      const { lat: latitude, lng: longitude } = position;
      return [{ isOffline: false, ...row, latitude, longitude, customerType: 'regular' } as MapCustomer];
    });
  }

  /**
   * Geocodes the other rows. Calls `onNews` after the first results, then now and then, and at the end. Returns
   * false if it had to give up.
   */
  async lookUp(rows: readonly Fields[], onNews: () => void): Promise<boolean> {
    const missing = rows.filter((row) => !ownPosition(row) && queryOf(row) && !this.known.has(queryOf(row)));
    const queue = [...new Map(missing.map((row) => [queryOf(row), row])).values()];
    let toldAt = 0;
    while (queue.length > 0 && !this.isStopped) {
      const batch = queue.splice(0, STEP);
      const answers = await Promise.all(batch.map((row) => this.ask(row)));
      queue.push(...batch.filter((_, at) => answers[at] === 'busy'));
      // Without network, or with a refused key, the remaining requests would fail, too.
      const isCutOff = answers.every((answer) => answer === 'none');
      const isLast = isCutOff || queue.length === 0 || this.isStopped;
      if (!isLast && Date.now() - toldAt < NEWS_GAP_MS) continue;
      toldAt = Date.now();
      await this.store();
      if (!this.isStopped) onNews();
      if (isCutOff) return false;
    }
    return true;
  }

  /** Stops geocoding. Results that are still in flight are stored for the next time. */
  stop(): void {
    this.isStopped = true;
  }

  /**
   * Geocodes a row's address. Returns "told" after any answer about it, "busy" if it must be asked for again,
   * and "none" without an answer.
   */
  private async ask(row: Fields): Promise<'told' | 'busy' | 'none'> {
    const query = queryOf(row);
    const asking = geocodeForms(query, textOf(row, 'region', 'city'));
    const outcomes = (await withTimeout(asking, LOOKUP_MS, 'no answer').catch(() => null)) ?? [];
    if (outcomes.at(-1)?.kind === 'busy') return 'busy';
    const answers = outcomes.filter(({ kind }) => kind === 'found' || kind === 'notFound');
    const position = outcomes.at(-1)?.position ?? null;
    this.known.set(query, position);
    // If a request failed, the position may be that of a less specific address, such as the town. It isn't
    // stored, so that the next load asks again.
    if (answers.length > 0 && answers.length === outcomes.length) this.news[query] = position;
    return answers.length > 0 ? 'told' : 'none';
  }

  private async store(): Promise<void> {
    const { news } = this;
    this.news = {};
    if (Object.keys(news).length === 0) return;
    await storedPositions.change((stored) => ({ ...stored, ...news })).catch(() => undefined);
  }
}
