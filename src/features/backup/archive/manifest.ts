import { isRecord } from '@/core/lib/json';
import { hasValue } from '@/records/base/fields';
import type { PhotoRecord } from '@/records/photos';

import type { PhotoPathItem } from './photoItems';

/** The manifest of a photo archive: for each file, whose it is, and who took it, when and where. */

export const PHOTO_MANIFEST_NAME = 'photos_manifest.json';

export interface PhotoManifestEntry extends Partial<Pick<PhotoPathItem, 'field' | 'visitId' | 'index'>> {
  /** File name inside `photos/`. */
  zipName: string;
  /** Address on the phone that made the archive. */
  originalPath?: string;
  customerId?: string;
  customerName?: string;
  /** Id of the photo record with this picture. The fields below are also taken from that record. */
  photoRecordId?: string;
  timestamp?: string;
  uploaderName?: string;
  address?: string;
  latitude?: number | null;
  longitude?: number | null;
}

export interface PhotoManifest {
  version: string;
  /** ISO time. */
  exportedAt: string;
  entries: PhotoManifestEntry[];
}

interface Lookups {
  zipNameOf(item: PhotoPathItem, number: number): string;
  customerNameOf?(customerId: string): string | undefined;
  recordOf?(path: string): Partial<PhotoRecord> | undefined;
}

export function buildPhotoManifest(
  items: readonly PhotoPathItem[] | null | undefined,
  { zipNameOf, customerNameOf, recordOf }: Lookups,
): PhotoManifestEntry[] {
  return (items ?? [])
    .filter(({ path }) => path)
    .map((item, number) => {
      const record = recordOf?.(item.path);
      const customerId = hasValue(item.customerId) ? String(item.customerId) : undefined;
      return {
        zipName: zipNameOf(item, number),
        originalPath: item.path,
        customerId,
        customerName: (customerId && customerNameOf?.(customerId)) || undefined,
        field: item.field,
        visitId: item.visitId,
        index: item.index,
        photoRecordId: record?.id,
        timestamp: record?.timestamp || undefined,
        uploaderName: record?.uploaderName || undefined,
        address: record?.address || undefined,
        latitude: record?.latitude ?? null,
        longitude: record?.longitude ?? null,
      };
    });
}

/** Returns the entries of a manifest or of a plain list; none for any other value. */
export function manifestEntriesOf(value: unknown): PhotoManifestEntry[] {
  const entries = isRecord(value) ? value.entries : value;
  return Array.isArray(entries) ? (entries.filter(isRecord) as unknown as PhotoManifestEntry[]) : [];
}

/** Offered to screens; none calls it. */
export function parsePhotoManifest(text?: string | null): PhotoManifestEntry[] {
  try {
    return manifestEntriesOf(JSON.parse(text ?? ''));
  } catch {
    return [];
  }
}

export function groupManifestByZipName(entries?: readonly PhotoManifestEntry[] | null) {
  const groups = new Map<string, PhotoManifestEntry[]>();
  for (const entry of entries ?? []) {
    if (!entry.zipName) continue;
    if (!groups.has(entry.zipName)) groups.set(entry.zipName, []);
    groups.get(entry.zipName)?.push(entry);
  }
  return groups;
}

export interface PhotoOwner {
  id: string;
  name: string;
}

/**
 * Returns the customer that a photo belongs to. The name in the manifest takes precedence, and serves for
 * customers that this phone doesn't know.
 */
export function resolvePhotoOwner(
  entry: PhotoManifestEntry | null | undefined,
  nameOf: (customerId: string) => string | undefined,
): PhotoOwner | null {
  if (!entry || !hasValue(entry.customerId)) return null;
  const id = String(entry.customerId);
  const name = entry.customerName || nameOf(id);
  return name ? { id, name: String(name) } : null;
}
