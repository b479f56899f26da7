import { jsonRecord } from '@/core/storage/jsonEntry';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { type MapPosition } from '@/features/maps';
import { trimmedText } from '@/records/base/fields';

/** What the geocoder has said of the addresses of leads. Nothing expires; the customer map has a cache of its own. */
type GeoCacheEntry = ({ status: 'ok' } & MapPosition & { at: number }) | { status: 'fail'; at: number };

const stored = jsonRecord<Record<string, GeoCacheEntry>>('geocode_cache_v1');

export const normalizeAddrKey = (address: unknown): string => trimmedText(address);

/** Offered to screens; none calls it. */
export const geoStatusLabel = (entry: GeoCacheEntry | null | undefined): string =>
  !entry ? '未解析' : entry.status === 'ok' ? '解析成功' : '解析失败';

/** Asked and changed in memory; `store` writes all of it, so that many answers cost one write. */
export class AddressCache {
  /** A sign-out, another edition or a wipe has come: whoever still holds this cache must stop. */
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

  /** Never fails: what could not be stored is still known in memory, and goes with the next news. */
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

/** The app's one cache, read from storage at its first use. */
export async function openAddressCache(): Promise<AddressCache> {
  const cache = (shared ??= new AddressCache());
  await cache.loaded;
  return cache;
}
