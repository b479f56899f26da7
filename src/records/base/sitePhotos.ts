import { readStoredList } from './fields';
import type { SitePhotos } from './types';

/**
 * Reads the addresses of a customer's site photos. Records store these as a list or its JSON text, of addresses
 * or of objects with the address in `uri`. Always use this module to read and write them.
 */
export function readSitePhotos(stored: unknown): string[] {
  return readSitePhotoEntries(stored).map(sitePhotoAddress);
}

/**
 * A site photo as stored, possibly with a name. Use this to change one photo and keep the others as they are.
 */
export type SitePhotoEntry = string | { uri?: string; name?: string };

export const sitePhotoAddress = (entry: SitePhotoEntry): string =>
  typeof entry === 'string' ? entry : (entry?.uri ?? '');

/** Reads the site photos as stored, leaving out entries without an address. */
export function readSitePhotoEntries(stored: unknown): SitePhotoEntry[] {
  return ((readStoredList(stored) ?? []) as SitePhotoEntry[]).filter((entry) => {
    const address: unknown = sitePhotoAddress(entry);
    return typeof address === 'string' && address.trim() !== '';
  });
}

/** Returns the photos in the format in which they are stored and sent. */
export const writeSitePhotos = (photos: readonly SitePhotoEntry[]): SitePhotos => [...photos];

/** Tells whether a photo is already on the backend: its address is a URL, or a path on the backend. */
export const isRemoteAddress = (address: string): boolean =>
  /^https?:/i.test(address) || address.startsWith('/uploads');
