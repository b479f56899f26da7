import { isRecord } from '@/core/lib/json';
import { type Fields, readStoredList } from '@/records/base/fields';
import { isDataUri } from '@/records/files/persistentUri';

import { addressesOf, turnAddresses } from '../data/addresses';
import { type BackupData, listOf, type Lists, type Member } from '../data/backupData';
import { lastPartOf } from '../fileNames';
import { FILES, PHOTOS, uniqueNamer } from './names';

/** Links the records in `data.json` to the files in the archive, and back to the files on this phone. */

const SIGN_NAME = '_photo_zip_name';

/** Customers and visits contain the archive names of their photos in addition to the addresses. */
const NAMED_LISTS = {
  customers: { list: 'site_photos', names: '_site_photos_zip_names' },
  visits: { list: 'images', names: '_images_zip_names' },
} as const;
type Naming = keyof typeof NAMED_LISTS;

/** Records whose addresses are in `fileEntries`; customers because of the bills and contracts of drafts. */
const MAPPED: readonly Member[] = ['customers', 'customerFiles', 'photoRecords', 'fuelRecords'];

function withNames(member: Naming, record: Fields, photoNames: ReadonlyMap<string, string>): Fields {
  const { list, names } = NAMED_LISTS[member];
  const places = readStoredList(record[list])?.map((): string | null => null);
  const added: Record<string, unknown> = {};
  for (const { address, field, index = 0 } of addressesOf(member, record)) {
    if (field === 'shop_sign_image') added[SIGN_NAME] = photoNames.get(address);
    if (field === list && places) places[index] ??= photoNames.get(address) ?? null;
  }
  return { ...record, ...added, ...(places && { [names]: places }) };
}

/**
 * Returns the archive entry of each file address. A `data:` address contains its file and needs none. A file
 * has the same name in every backup, so that a restore recognises files that it already has.
 */
function fileEntriesOf(data: Lists, photoNames: ReadonlyMap<string, string>): Map<string, string> {
  const entries = new Map<string, string>();
  const give = uniqueNamer();
  for (const member of MAPPED) {
    for (const { address, field } of listOf(data, member).flatMap((one) => addressesOf(member, one))) {
      if (field === 'remoteUri' || isDataUri(address) || entries.has(address)) continue;
      const photo = photoNames.get(address);
      entries.set(address, photo ? PHOTOS + photo : FILES + give(lastPartOf(address.split('?')[0]!)));
    }
  }
  return entries;
}

/** Returns the data for `data.json`, without changing the records themselves. */
export const linkedToEntries = (data: BackupData, photoNames: ReadonlyMap<string, string>): BackupData => ({
  ...data,
  customers: listOf(data, 'customers').map((customer) => withNames('customers', customer, photoNames)),
  visits: listOf(data, 'visits').map((visit) => withNames('visits', visit, photoNames)),
  fileEntries: Object.fromEntries(fileEntriesOf(data, photoNames)),
});

/** Returns the addresses of the restored photos, by their path in `photos/` and by their file name alone. */
function photosByName(restored: ReadonlyMap<string, string>): Map<string, string> {
  const photos = [...restored].filter(([entry]) => entry.startsWith(PHOTOS));
  return new Map([
    ...photos.map(([entry, uri]) => [lastPartOf(entry), uri] as const),
    ...photos.map(([entry, uri]) => [entry.slice(PHOTOS.length), uri] as const),
  ]);
}

/**
 * Empties the addresses that contain a picture which the archive also has in `photos/`: the pictures of years
 * wouldn't fit into memory. `remapPhotoPaths` fills the empty places by name.
 */
export const withoutPictures =
  (entries: { has(entry: string): boolean }) =>
  (record: unknown): unknown => {
    if (!isRecord(record)) return record;
    const lighter: Record<string, unknown> = { ...record };
    for (const { list, names } of Object.values(NAMED_LISTS)) {
      const given = record[names];
      if (!Array.isArray(given)) continue;
      const isTwice = (address: unknown, index: number) =>
        typeof address === 'string' && isDataUri(address) && entries.has(`${PHOTOS}${given[index]}`);
      const addresses = readStoredList(record[list]) ?? [];
      if (addresses.some(isTwice))
        lighter[list] = addresses.map((address, index) => (isTwice(address, index) ? '' : address));
    }
    return lighter;
  };

function withRestoredPhotos(member: Naming, record: Fields, photos: ReadonlyMap<unknown, string>): Fields {
  const { list, names } = NAMED_LISTS[member];
  const { [SIGN_NAME]: signName, [names]: given, ...own }: Record<string, unknown> = record;
  if (photos.has(signName)) own.shop_sign_image = photos.get(signName);
  if (!Array.isArray(given)) return own;
  const entries = readStoredList(own[list]) ?? [];
  // An empty place is filled with the photo of its name.
  own[list] = JSON.stringify(
    given.map((name, index) => entries[index] || (photos.get(name) ?? entries[index])),
  );
  return turnAddresses(member, own, (address, field, index = 0) =>
    field === list ? (photos.get(given[index]) ?? address) : address,
  );
}

/** Returns the data with the addresses of the restored files. All others keep the address that they had. */
export function remapPhotoPaths(data: BackupData, restored: ReadonlyMap<string, string>): BackupData {
  const photos = photosByName(restored);
  const entries = new Map(Object.entries(data.fileEntries ?? {}));
  const mapped = (address: string) => restored.get(entries.get(address) ?? '') ?? address;
  const remapped = {
    ...data,
    customers: data.customers?.map((customer) => withRestoredPhotos('customers', customer, photos)),
    visits: data.visits?.map((visit) => withRestoredPhotos('visits', visit, photos)),
  };
  for (const member of MAPPED) {
    remapped[member] = remapped[member]?.map((record) => turnAddresses(member, record, mapped));
  }
  return remapped;
}
