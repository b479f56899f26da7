import { withTimeout } from '@/core/lib/async';
import { jsonRecord } from '@/core/storage/jsonEntry';
import type { Fields } from '@/records/base/fields';

import { positionOf } from '../../distances';
import { textOf } from '../../fields';
import { geocodeForms, type MapPosition } from '../../geocoding';
import { type MapCustomer, pickAddress, pickRegion } from './pickers';

/** Positions by address; null for an address that the geocoder does not know. Entries never expire. */
const storedPositions = jsonRecord<Record<string, MapPosition | null>>('geocode_cache_v2');

const SLICE = 4;
const LOOKUP_MS = 12_000;

const ownPosition = (row: Fields) => positionOf(row.latitude ?? row.lat, row.longitude ?? row.lng);
const queryOf = (row: Fields) => pickAddress(row) || pickRegion(row);

/** Gives the rows of one load their positions: their own, else, where the phone geocodes, that of their address. */
export class Placing {
  /** What this load has found but may not keep: a form of the address went unanswered before a wider one was found. */
  private readonly passing = new Map<string, MapPosition | null>();
  private hasLearned = false;
  private isUnreachable = false;

  private constructor(private readonly cache: Map<string, MapPosition | null> | null) {}

  static async begin(geocodesOnPhone: boolean): Promise<Placing> {
    if (!geocodesOnPhone) return new Placing(null);
    const stored = await storedPositions.read();
    return new Placing(new Map(Object.entries(stored)));
  }

  /** Those that can be placed, in their order. */
  async runBatch(rows: readonly Fields[], isOffline = false): Promise<MapCustomer[]> {
    for (let start = 0; start < rows.length && !this.isUnreachable; start += SLICE) {
      const unknown = rows.slice(start, start + SLICE).filter((row) => this.needsLookup(row));
      if (unknown.length === 0) continue;
      const answered = await Promise.all(unknown.map((row) => this.lookUp(row)));
      this.isUnreachable = !answered.includes(true);
    }
    return rows.flatMap((row) => this.resolveOne(row, isOffline) ?? []);
  }

  async saveCache(): Promise<void> {
    if (!this.cache || !this.hasLearned) return;
    await storedPositions.write(Object.fromEntries(this.cache)).catch(() => undefined);
  }

  private needsLookup(row: Fields): boolean {
    if (!this.cache || ownPosition(row)) return false;
    const query = queryOf(row);
    return query !== '' && !this.cache.has(query) && !this.passing.has(query);
  }

  /** Tells whether the geocoder answered at all, if only with a refusal. */
  private async lookUp(row: Fields): Promise<boolean> {
    const query = queryOf(row);
    const asking = geocodeForms(query, textOf(row, 'region', 'city'));
    const outcomes = await withTimeout(asking, LOOKUP_MS, 'no answer').catch(() => null);
    const position = outcomes?.at(-1)?.position ?? null;
    if (outcomes?.every(({ kind }) => kind === 'found' || kind === 'notFound')) {
      this.cache?.set(query, position);
      this.hasLearned = true;
      return true;
    }
    this.passing.set(query, position);
    return outcomes?.some(({ kind }) => kind !== 'noAnswer') ?? false;
  }

  private resolveOne(row: Fields, isOffline: boolean): MapCustomer | null {
    const position = ownPosition(row) ?? this.positionAt(queryOf(row));
    return (
      position && {
        ...row,
        latitude: position.lat,
        longitude: position.lng,
        customerType: 'regular',
        isOffline,
      }
    );
  }

  private positionAt(query: string): MapPosition | null {
    const known = this.cache?.get(query) ?? this.passing.get(query);
    return positionOf(known?.lat, known?.lng);
  }
}
