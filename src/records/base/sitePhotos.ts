import type { SitePhotos } from './types';

/**
 * A customer's site photos stand in records as a list or as the JSON text of one, of addresses or of objects with the
 * address in `uri`. Everybody reads and writes them here.
 */
export function readSitePhotos(stored: unknown): string[] {
  return readSitePhotoEntries(stored).map(sitePhotoAddress);
}

/** For whoever changes one photo and leaves the others as they are: an entry may also have a name. */
export type SitePhotoEntry = string | { uri?: string; name?: string };

export const sitePhotoAddress = (entry: SitePhotoEntry): string =>
  typeof entry === 'string' ? entry : (entry?.uri ?? '');

/** The list with all its places, empty ones too; null for what is neither a list nor the JSON text of one. */
export function readStoredList(stored: unknown): unknown[] | null {
  try {
    const list: unknown = typeof stored === 'string' ? JSON.parse(stored) : stored;
    return Array.isArray(list) ? list : null;
  } catch {
    return null;
  }
}

/** Entries without an address are left out. */
export function readSitePhotoEntries(stored: unknown): SitePhotoEntry[] {
  return ((readStoredList(stored) ?? []) as SitePhotoEntry[]).filter((entry) => {
    const address: unknown = sitePhotoAddress(entry);
    return typeof address === 'string' && address.trim() !== '';
  });
}

/** The form in which they are stored and sent. */
export const writeSitePhotos = (photos: readonly SitePhotoEntry[]): SitePhotos => [...photos];

/** On the backend already: a web address, or a path under the backend's. */
export const isRemoteAddress = (address: string): boolean =>
  /^https?:/i.test(address) || address.startsWith('/uploads');
