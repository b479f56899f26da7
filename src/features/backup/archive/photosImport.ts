import { readZip, type ZipEntry } from '@/core/exchange/zip';
import { withTimeout } from '@/core/lib/async';
import { randomLetters } from '@/core/lib/ids';
import { isRecord } from '@/core/lib/json';
import { getAppModeOr } from '@/core/session/connectionMode';
import { hasValue, numberOrNull, plainText } from '@/records/base/fields';
import { readSitePhotoEntries, readSitePhotos, sitePhotoAddress } from '@/records/base/sitePhotos';
import {
  changeLocalCustomers,
  getLocalCustomers,
  readLocalCustomersRaw,
  readMarkedVisitsOnPhone,
} from '@/records/customers';
import { isDataUri } from '@/records/files/persistentUri';
import { ownerFields, type PhotoRecord, readPhotoRecordsOnPhone, savePhotoRecords } from '@/records/photos';

import { relinkPhotos } from '../data/importing';
import { isPrivateAddress } from '../data/ownStorage';
import { areSame, isFile, isThere } from '../data/pictures';
import { firstCopies } from '../data/rules';
import { LIST_MS } from '../data/stores';
import { lastPartOf } from '../fileNames';
import {
  groupManifestByZipName,
  manifestEntriesOf,
  PHOTO_MANIFEST_NAME,
  type PhotoManifestEntry,
  type PhotoOwner,
  resolvePhotoOwner,
} from './manifest';
import { PHOTOS } from './names';
import { contentOf } from './packing';
import { allPhotoItemsOf, readPhotoOwners } from './photoItems';
import { customerNames } from './photosExport';
import { entryNamed, filesUnder, hasSameBytes, isContent, jsonOf, restoreFiles } from './unpacking';

export interface PhotoImportResult {
  /** Number of restored files. */
  restored: number;
  /** Entries of the manifest that were bound to a customer. */
  linked: number;
  /** Number of files without a manifest entry, and of entries without an owner. */
  unbound: number;
  /** Number of files that were damaged or couldn't be written. */
  skippedFiles: number;
  /** The first few customers that photos were linked to. */
  customerNames: string[];
  hasManifest: boolean;
}

export const MOST_NAMES = 5;
const TAG = '[importPhotosOnlyFromZip]';

/** A restored file with one of its owners. */
interface Link {
  uri: string;
  entry: PhotoManifestEntry;
  /** Null for a photo record that isn't linked to a customer. */
  owner: PhotoOwner | null;
  /** Number of files restored up to this one. */
  count: number;
}

const noneWithNote = (error: unknown) => {
  console.warn(TAG, error);
  return [];
};

/** Creates a photo record from a manifest entry, whose values can't be trusted. */
function recordOf({ uri, entry, owner, count }: Link): PhotoRecord {
  const now = new Date().toISOString();
  return {
    id: plainText(entry.photoRecordId) || `photo_import_${Date.now()}_${count}_${randomLetters(4)}`,
    photoUri: uri,
    timestamp: plainText(entry.timestamp) || now,
    latitude: numberOrNull(entry.latitude),
    longitude: numberOrNull(entry.longitude),
    address: plainText(entry.address),
    ...(owner && { boundCustomerId: owner.id, boundCustomerName: owner.name }),
    createdAt: now,
    uploaderName: plainText(entry.uploaderName) || undefined,
  };
}

/** Adds photo records, unless they exist or an earlier import has made one of the same file. */
async function addPhotoRecords(links: readonly Link[]): Promise<void> {
  const present = await withTimeout(readPhotoRecordsOnPhone(), LIST_MS, '拍照记录读取超时');
  const known = new Set(present.map(({ photoUri, boundCustomerId }) => `${photoUri} ${boundCustomerId}`));
  const mark = await ownerFields();
  const added = links
    .filter(({ uri, owner }) => !known.has(`${uri} ${owner?.id}`))
    .map((link) => ({ ...recordOf(link), ...mark }));
  const records = firstCopies([...present, ...added] as never) as unknown as PhotoRecord[];
  const time = ({ timestamp }: PhotoRecord) => timestamp || '';
  await savePhotoRecords(records.sort((a, b) => Number(time(a) < time(b)) - Number(time(a) > time(b))));
}

async function hasPicture(addresses: readonly string[], uri: string): Promise<boolean> {
  for (const address of addresses) if (await areSame(address, uri)) return true;
  return false;
}

async function addSitePhotos(links: readonly Link[]): Promise<void> {
  if ((await getAppModeOr('network')) !== 'offline')
    return console.log(TAG, '网络版的客户在服务器上，不回填现场照片');
  const present = new Map((await readLocalCustomersRaw()).map((customer) => [String(customer.id), customer]));
  const additions = new Map<string, Set<string>>();
  for (const { uri, owner } of links) {
    if (!owner || (await hasPicture(readSitePhotos(present.get(owner.id)?.site_photos), uri))) continue;
    additions.set(owner.id, (additions.get(owner.id) ?? new Set<string>()).add(uri));
  }
  if (additions.size === 0) return;
  await changeLocalCustomers((customers) =>
    customers.map((customer) => {
      const uris = additions.get(String(customer.id));
      if (!uris) return customer;
      const entries = readSitePhotoEntries(customer.site_photos);
      const added = [...uris].filter((uri) => !entries.some((entry) => sitePhotoAddress(entry) === uri));
      return { ...customer, site_photos: JSON.stringify([...entries, ...added]) };
    }),
  );
}

/** Returns the picture addresses in the records of the offline edition. */
async function namedPictures(): Promise<ReadonlySet<string>> {
  if ((await getAppModeOr('network')) !== 'offline') return new Set();
  return new Set(
    allPhotoItemsOf(await readPhotoOwners(['photoRecords'], { isMarked: true })).map(({ path }) => path),
  );
}

/**
 * Returns a function that tells whether a visit already contains a picture. The pictures are compared one by
 * one, since together they may not fit into memory.
 */
async function lookingIntoVisits() {
  const visits = new Map(
    (await readMarkedVisitsOnPhone()).map(({ id, images }) => [id, readSitePhotos(images)]),
  );
  const isSame = async (address: string, entry: ZipEntry) => isContent(await contentOf(address), entry);
  return async (entry: ZipEntry, owners: readonly PhotoManifestEntry[]): Promise<boolean> => {
    for (const address of owners.flatMap(({ visitId }) => visits.get(plainText(visitId)) ?? []))
      if (await isSame(address, entry).catch(() => false)) return true;
    return false;
  };
}

const IN_RECORD = 'data:';

/** Shortens the addresses that contain a picture, since the archive also has it as a file. */
const withoutPicture = (entry: unknown) =>
  isRecord(entry) && isDataUri(plainText(entry.originalPath)) ? { ...entry, originalPath: IN_RECORD } : entry;

async function unpack(entries: readonly ZipEntry[]) {
  const manifest = entryNamed(entries, PHOTO_MANIFEST_NAME);
  const listed = manifest ? await jsonOf(manifest, withoutPicture).then(manifestEntriesOf, noneWithNote) : [];
  const groups = groupManifestByZipName(listed);
  const listedOf = (name: string) =>
    groups.get(name.slice(PHOTOS.length)) ?? groups.get(lastPartOf(name)) ?? [];
  const isInVisit = ({ originalPath, visitId, photoRecordId }: PhotoManifestEntry) =>
    originalPath === IN_RECORD && hasValue(visitId) && !photoRecordId;
  const isInside = listed.some(isInVisit) ? await lookingIntoVisits() : async () => false;
  const find = async (entry: ZipEntry) => {
    const owners = listedOf(entry.name);
    // Any other record that shows the picture needs it as a file.
    const isForVisits = owners.length > 0 && owners.every(isInVisit);
    if (isForVisits && (await isInside(entry, owners))) return IN_RECORD;
    for (const { originalPath: path = '' } of owners) {
      if (!isFile(path) || isPrivateAddress(path)) continue;
      if (await hasSameBytes(path, entry).catch(() => false)) return path;
    }
  };
  const files = filesUnder(entries, PHOTOS);
  const restored =
    files.length > 0
      ? await restoreFiles(files, TAG, find)
      : { addresses: new Map<string, string>(), skipped: 0 };
  return { ...restored, listedOf, hasManifest: manifest !== undefined };
}

/**
 * Maps addresses whose file is missing on this phone to those of the restored files. A photo record may have
 * another address here than on the phone that made the archive.
 */
async function movesOf({ addresses, listedOf }: Awaited<ReturnType<typeof unpack>>) {
  const records = new Map((await readPhotoRecordsOnPhone()).map(({ id, photoUri }) => [id, photoUri]));
  const moves = new Map<string, string>();
  for (const [name, uri] of addresses) {
    for (const { originalPath, photoRecordId } of listedOf(name)) {
      for (const path of [originalPath, records.get(plainText(photoRecordId))])
        if (isFile(path) && !(await isThere(path))) moves.set(path, uri);
    }
  }
  return moves;
}

/**
 * Restores photos that are missing on this phone, corrects their addresses in existing records, and restores
 * their photo records. Creates records for other photos whose owner is known and, offline, adds site photos to
 * their customers. Throws if records can't be stored.
 */
export async function importPhotosOnlyFromZip(archive: string): Promise<PhotoImportResult> {
  const unpacked = await readZip(archive, unpack);
  const { addresses, skipped, listedOf, hasManifest } = unpacked;
  await relinkPhotos(await movesOf(unpacked));
  const nameOf = customerNames(addresses.size > 0 ? await getLocalCustomers().catch(noneWithNote) : []);
  const links: Link[] = [];
  const owners: string[] = [];
  let count = 0;
  let unbound = 0;
  for (const [name, uri] of addresses) {
    count++;
    const listed = listedOf(name);
    if (listed.length === 0) unbound++;
    for (const entry of listed) {
      const owner = resolvePhotoOwner(entry, nameOf);
      if (owner) owners.push(owner.name);
      else unbound++;
      if (owner || plainText(entry.photoRecordId)) links.push({ uri, entry, owner, count });
    }
  }

  // A photo that never left this phone needs no new record, nor does one that its customer or visit shows again.
  const named = await namedPictures();
  const isNew = ({ uri, entry }: Link) => uri !== entry.originalPath && !named.has(uri);
  const records = links.filter((link) => link.entry.photoRecordId || isNew(link));
  if (records.length > 0) await addPhotoRecords(records);
  const sitePhotos = links.filter(({ entry }) => entry.field === 'site_photos');
  if (sitePhotos.length > 0) await addSitePhotos(sitePhotos);
  return {
    restored: count,
    linked: owners.length,
    unbound,
    skippedFiles: skipped,
    customerNames: [...new Set(owners)].slice(0, MOST_NAMES),
    hasManifest,
  };
}
