import { isRecord } from '@/core/lib/json';
import type { Fields } from '@/records/base/fields';
import { readStoredList } from '@/records/base/sitePhotos';
import { isDataUri } from '@/records/files/persistentUri';

import { addressesOf, turnAddresses } from '../data/addresses';
import { type BackupData, listOf, type Lists, type Member } from '../data/backupData';
import { lastPartOf } from '../fileNames';
import { FILES, nameGiver, PHOTOS } from './names';

/** What ties the records of `data.json` to the archive's entries, and the way from there to this phone's files. */

const SIGN_NAME = '_photo_zip_name';

/** Customers and visits carry the names of their photos beside the addresses. */
const NAMED_LISTS = {
  customers: { list: 'site_photos', names: '_site_photos_zip_names' },
  visits: { list: 'images', names: '_images_zip_names' },
} as const;
type Naming = keyof typeof NAMED_LISTS;

/** Their addresses stand in `fileEntries`. Customers are among them for the bills and contracts of drafts. */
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
 * A `data:` address is its own content, and needs no entry. A file keeps its name from one backup to the next: by it a
 * restore knows what it has already.
 */
function fileEntriesOf(data: Lists, photoNames: ReadonlyMap<string, string>): Map<string, string> {
  const entries = new Map<string, string>();
  const give = nameGiver();
  for (const member of MAPPED) {
    for (const { address, field } of listOf(data, member).flatMap((one) => addressesOf(member, one))) {
      if (field === 'remoteUri' || isDataUri(address) || entries.has(address)) continue;
      const photo = photoNames.get(address);
      entries.set(address, photo ? PHOTOS + photo : FILES + give(lastPartOf(address.split('?')[0]!)));
    }
  }
  return entries;
}

/** The data as the archive holds them; the records themselves stay as they are. */
export const linkedToEntries = (data: BackupData, photoNames: ReadonlyMap<string, string>): BackupData => ({
  ...data,
  customers: listOf(data, 'customers').map((customer) => withNames('customers', customer, photoNames)),
  visits: listOf(data, 'visits').map((visit) => withNames('visits', visit, photoNames)),
  fileEntries: Object.fromEntries(fileEntriesOf(data, photoNames)),
});

/** The addresses of the files of `photos/`, by their whole name there and else by its last part. */
function photosByName(restored: ReadonlyMap<string, string>): Map<string, string> {
  const photos = [...restored].filter(([entry]) => entry.startsWith(PHOTOS));
  return new Map([
    ...photos.map(([entry, uri]) => [lastPartOf(entry), uri] as const),
    ...photos.map(([entry, uri]) => [entry.slice(PHOTOS.length), uri] as const),
  ]);
}

/**
 * A record of `data.json` without the pictures that its addresses hold, as far as the archive has them in `photos/` too:
 * those of years are more than the memory. `remapPhotoPaths` fills their places by name.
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
  // A place that the list lacks is filled by its name alone.
  own[list] = JSON.stringify(
    given.map((name, index) => entries[index] || (photos.get(name) ?? entries[index])),
  );
  return turnAddresses(member, own, (address, field, index = 0) =>
    field === list ? (photos.get(given[index]) ?? address) : address,
  );
}

/** The data with the addresses of the restored files. What was not restored keeps the address that it had. */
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
