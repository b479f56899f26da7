import { request } from '@/core/backend/apiClient';
import { DAY_MS } from '@/core/lib/dateKeys';
import { keyValue } from '@/platform/keyValue';

/** Caches answers of the backend, to be shown when a later request fails. */

const dataKey = (name: string) => `api_cache_${name}`;
const expiryKey = (name: string) => `api_cache_expiry_${name}`;

export async function cacheApiResponse(name: string, data: unknown, lifetimeMs = DAY_MS): Promise<void> {
  try {
    await keyValue.set(dataKey(name), JSON.stringify(data));
    await keyValue.set(expiryKey(name), String(Date.now() + lifetimeMs));
  } catch (error) {
    console.error('Failed to cache response:', name, error);
  }
}

/** Returns a cached answer even if it has expired, because old figures are better than none. */
export async function getCachedResponse<Data = unknown>(name: string): Promise<Data | null> {
  try {
    return JSON.parse((await keyValue.get(dataKey(name))) || 'null') as Data | null;
  } catch (error) {
    console.error('Failed to get cached response:', name, error);
    return null;
  }
}

export const clearCache = (name: string): Promise<void> =>
  keyValue
    .removeMany([dataKey(name), expiryKey(name)])
    .catch((error: unknown) => console.error('Failed to clear cache:', name, error));

/**
 * Returns the answer of an address, or the cached one after a failure. Offered to features; none calls it.
 */
export async function fetchWithCache<Data = unknown>(
  name: string,
  address: string,
  options: RequestInit = {},
): Promise<{ data: Data | null; fromCache: boolean }> {
  try {
    const answer = await request(address, options);
    if (answer.ok) {
      const data = await answer.json<Data>();
      await cacheApiResponse(name, data);
      return { data, fromCache: false };
    }
  } catch {
    // no answer, or one that cannot be read
  }
  const data = await getCachedResponse<Data>(name);
  return { data, fromCache: data !== null };
}
