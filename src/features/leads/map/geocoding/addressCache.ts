import { jsonRecord } from '@/core/storage/jsonEntry';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { type MapPosition } from '@/features/maps';
import { trimmedText } from '@/records/base/fields';

/** The geocoder's result for a lead's address. It never expires. The customer map has a cache of its own. */
type GeoCacheEntry = ({ status: 'ok' } & MapPosition & { at: number }) | { status: 'fail'; at: number };

const stored = jsonRecord<Record<string, GeoCacheEntry>>('geocode_cache_v1');

export const normalizeAddrKey = (address: unknown): string => trimmedText(address);

/** Offered to screens; none calls it. */
export const geoStatusLabel = (entry: GeoCacheEntry | null | undefined): string =>
  !entry ? '未解析' : entry.status === 'ok' ? '解析成功' : '解析失败';

/** Works in memory. `store` writes the whole cache, so that many results need only one write. */
export class AddressCache {
  /** Set after a sign-out, a change of edition or a wipe: this cache must no longer be used. */
  isDropped = false;
  readonly loaded = stored.read().then((entries) => void (this.entries = new Map(Object.entries(entries))));
  private entries = new Map<string, GeoCacheEntry>();
  private hasNews = false;

  getGeoCache(address: unknown): GeoCacheEntry | undefined {
    const key = normalizeAddrKey(address);
    return key ? this.entries.get(key) : undefined;
  }

  getCachedCoords(address: unknown): MapPosition | null {
    const entry = this.getGeoCache(address);
    const isPlace = entry?.status === 'ok' && Number.isFinite(entry.lat) && Number.isFinite(entry.lng);
    return isPlace ? { lat: entry.lat, lng: entry.lng } : null;
  }

  setGeoCacheOk(address: unknown, lat: number, lng: number): void {
    this.set(address, { status: 'ok', lat, lng, at: Date.now() });
  }

  setGeoCacheFail(address: unknown): void {
    this.set(address, { status: 'fail', at: Date.now() });
  }

  private set(address: unknown, entry: GeoCacheEntry): void {
    const key = normalizeAddrKey(address);
    if (!key) return;
    this.entries.set(key, entry);
    this.hasNews = true;
  }

  /**
   * Writes the cache to the phone. Never fails: entries that couldn't be stored stay in memory, and are
   * written with the next ones.
   */
  async store(): Promise<void> {
    if (!this.hasNews || this.isDropped) return;
    this.hasNews = false;
    await stored.write(Object.fromEntries(this.entries)).catch(() => undefined);
  }
}

let shared: AddressCache | null = null;

registerMemoryCache(() => {
  if (shared) shared.isDropped = true;
  shared = null;
});

/** Returns the shared cache, which is read from storage on first use. */
export async function openAddressCache(): Promise<AddressCache> {
  const cache = (shared ??= new AddressCache());
  await cache.loaded;
  return cache;
}
