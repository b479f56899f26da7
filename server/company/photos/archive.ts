import { randomUUID } from 'node:crypto';
import path from 'node:path';

import { ownedInScope, seesPerson } from '../accounts/scope';
import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import { allOf, type Condition, where } from '../base/store';
import { type Fields, isFields, textOf } from '../base/values';
import { customersInScope, readableCustomers } from '../customers/records';
import { type FileKind, IMAGES, kindOf } from '../files/files';
import type { ReceivedFile } from '../http/receive';
import { findPhotos, readPhotoFields, savePhoto } from './records';
import { readZip, type ZipEntry } from './zip';

const FOLDER = 'photos/';
const MANIFEST = 'photos_manifest.json';

/** A photo in an archive and what it belongs to. */
interface ArchiveEntry extends Fields {
  zipName: string;
  originalPath: string;
}

interface Link {
  originalPath: string;
  index: number;
  customerId: string | null;
  customerName: string | null;
  visitId: string | null;
}

/** Returns the photo files that the user can see: of customers, visits, trips, and other photo records. */
export function archiveEntries(company: Company, user: User): ArchiveEntry[] {
  const { db, files } = company;
  const photos = findPhotos(company, ownedInScope(user, 'p.user_id')).filter(({ fileUrl }) => fileUrl);
  const photoOf = new Map(photos.map((photo) => [photo.fileUrl, photo]));

  /**
   * Returns the paths of the files in a field of the records in `from`. The field is a text, or a list whose
   * items are joined as `e`. The app stores site photos with the service's address before the path.
   */
  const links = (field: string, from: string, seen: Condition, url = 'e.value', index = 'e.key') => {
    const visit = from.startsWith('customer_timeline v') ? 'v.id' : 'NULL';
    const customer = from.includes('customers c')
      ? ['c.id', 'coalesce(c.shop_sign, c.company_name)']
      : ['NULL', 'NULL'];
    return db
      .all<Link>(
        `SELECT substr(${url}, instr(${url}, '/uploads/')) AS originalPath, ${index} AS "index",
                ${customer[0]} AS customerId, ${customer[1]} AS customerName, ${visit} AS visitId
         FROM ${from} WHERE ${url} LIKE '%/uploads/%' AND (${seen.sql})`,
        ...seen.values,
      )
      .map((link) => ({ ...link, field }));
  };
  const customers = customersInScope(company, user);
  const journeys = ownedInScope(user, 'r.created_by');
  const visits = 'customer_timeline v JOIN customers c ON c.id = v.customer_id';
  const linked = [
    ...links('shop_sign_image', 'customers c', customers, "c.fields ->> 'shopSignImage'", '0'),
    ...links('site_photos', "customers c, json_each(c.fields, '$.sitePhotos') e", customers),
    ...links('visit_image', `${visits}, json_each(v.fields, '$.mediaUrls') e`, customers),
    ...links('fuel_photo', 'driving_records r', journeys, "r.fields ->> 'photoUri'", '0'),
    ...links('fuel_photo', "driving_records r, json_each(r.fields, '$.tollPhotos') e", journeys),
  ];
  const isLinked = new Set(linked.map(({ originalPath }) => originalPath));
  const loose = photos
    .filter(({ fileUrl }) => !isLinked.has(fileUrl as string))
    .map(({ fileUrl, customerId, customerName }) => ({
      originalPath: fileUrl as string,
      customerId,
      customerName,
    }));

  return [...linked, ...loose]
    .filter(({ originalPath }) => files.has(originalPath))
    .map((entry) => {
      const photo = photoOf.get(entry.originalPath);
      return {
        zipName: path.posix.basename(entry.originalPath),
        ...entry,
        photoRecordId: photo?.id,
        timestamp: photo?.takenAt ?? photo?.createdAt,
        uploaderName: photo?.uploaderName,
        address: photo?.address,
        latitude: photo?.latitude,
        longitude: photo?.longitude,
      };
    });
}

/** Yields the files of an archive: each photo once, and a manifest with the records they belong to. */
export function* archiveContent({ files, time }: Company, entries: ArchiveEntry[]): Generator<ZipEntry> {
  for (const [zipName, { originalPath }] of new Map(entries.map((entry) => [entry.zipName, entry]))) {
    const bytes = files.read(originalPath);
    if (bytes) yield { name: FOLDER + zipName, bytes };
  }
  const manifest = { version: '1.0.0', exportedAt: time.iso(), entries };
  yield { name: MANIFEST, bytes: Buffer.from(JSON.stringify(manifest)) };
}

function readManifest(bytes: Uint8Array | undefined): Fields[] {
  try {
    const manifest: unknown = JSON.parse(Buffer.from(bytes ?? []).toString());
    return isFields(manifest) && Array.isArray(manifest.entries) ? manifest.entries.filter(isFields) : [];
  } catch {
    return [];
  }
}

/** If a photo belongs to several records, returns the entry with the most information. */
const bestEntry = (entries: Fields[]): Fields | undefined =>
  entries.find(({ photoRecordId }) => photoRecordId) ??
  entries.find(({ customerId }) => customerId) ??
  entries[0];

interface Outcome {
  uploaded: number;
  relinked: number;
}

/**
 * Imports a photo. It becomes the missing file of an existing photo record, or gets a new record, so that users
 * can find it. Importing the same archive again adds nothing.
 */
function takePhoto(
  company: Company,
  user: User,
  bytes: Buffer,
  kind: FileKind,
  entry: Fields,
  outcome: Outcome,
): void {
  const known = (id: unknown) => findPhotos(company, where('p.id = ?', id))[0];
  const isOpen = (id: string) => {
    const owner = known(id)?.userId;
    return !owner || seesPerson(company, user, owner);
  };
  const name = entry.zipName ? path.parse(String(entry.zipName)).name : null;
  const ids = [
    textOf(entry.photoRecordId),
    name && `restored-${name}`,
    name && `restored-${user.id}-${name}`,
  ];
  const id = ids.find((one) => one && isOpen(one)) ?? randomUUID();

  const photo = known(id);
  if (photo?.fileUrl && company.files.has(String(photo.fileUrl))) return;
  const fileUrl = company.files.save(bytes, kind).url;
  outcome.uploaded += 1;
  if (photo) {
    savePhoto(company, id, user.id, { fileUrl });
    outcome.relinked += 1;
    return;
  }
  const seen = allOf(where('c.id = ?', entry.customerId), readableCustomers(company, user));
  const hasCustomer = company.db.count('customers c', seen) > 0;
  const fields = readPhotoFields({ ...entry, customerId: hasCustomer ? entry.customerId : null });
  savePhoto(company, id, user.id, { ...fields, fileUrl });
  if (hasCustomer) outcome.relinked += 1;
}

/** Takes in loose images and archives. Names in an archive tell photos apart and are never used as paths. */
export function importPhotos(company: Company, user: User, received: ReceivedFile[]): Outcome {
  const outcome = { uploaded: 0, relinked: 0 };
  const present = new Set(archiveEntries(company, user).map(({ originalPath }) => originalPath));
  for (const { kind, bytes } of received) {
    if (kind !== 'zip') {
      takePhoto(company, user, bytes, kind, {}, outcome);
      continue;
    }
    const content = readZip(bytes, (name) => name.startsWith(FOLDER) || name === MANIFEST);
    const listed = readManifest(content.find(({ name }) => name === MANIFEST)?.bytes);
    for (const file of content) {
      const image = Buffer.from(file.bytes);
      const imageKind = kindOf(image);
      if (!imageKind || !IMAGES.includes(imageKind)) continue;
      const zipName = file.name.slice(FOLDER.length);
      const entry = bestEntry(listed.filter((one) => one.zipName === zipName || one.zipName === file.name));
      // The photo's original file still exists, so no copy is needed.
      if (present.has(String(entry?.originalPath))) continue;
      takePhoto(company, user, image, imageKind, { ...entry, zipName }, outcome);
    }
  }
  return outcome;
}
