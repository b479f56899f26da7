import type { SitePhotos } from './types';

/**
 * A customer's site photos stand in records as a list or as the JSON text of one, of addresses or of objects with the
 * address in `uri`. Everybody reads and writes them here.
 */
export function readSitePhotos(stored: unknown): string[] {
  let list = stored;
  if (typeof stored === 'string') {
    try {
      list = JSON.parse(stored);
    } catch {
      return [];
    }
  }
  if (!Array.isArray(list)) return [];
  return list
    .map((entry: unknown) => (typeof entry === 'string' ? entry : (entry as { uri?: unknown } | null)?.uri))
    .filter((address): address is string => typeof address === 'string' && address.trim() !== '');
}

/** The form in which they are stored and sent. */
export const writeSitePhotos = (addresses: readonly string[]): SitePhotos => [...addresses];

/** On the backend already: a web address, or a path under the backend's. */
export const isRemoteAddress = (address: string): boolean =>
  /^https?:/i.test(address) || address.startsWith('/uploads');
