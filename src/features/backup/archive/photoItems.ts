import { type Fields, hasValue, plainText } from '@/records/base/fields';

import { addressesOf } from '../data/addresses';
import { type BackupData, listOf, type Lists, type Member } from '../data/backupData';
import { readLists } from '../data/collecting';
import { uniqueNamer } from './names';

/** The photos that both archives hold in `photos/`, and their names there. */

export interface PhotoPathItem {
  /** Address as in the record: a file, a `data:` address or a web address. */
  path: string;
  customerId?: string | number;
  /** Undefined for photos that the manifest has no field for. */
  field?: 'shop_sign_image' | 'site_photos' | 'visit_image' | 'fuel_photo';
  visitId?: string | number;
  /** Position of the photo in its record's list, counting empty places. */
  index?: number;
}

type Id = string | number | undefined;

function itemsOf(
  data: Lists,
  member: Member,
  fields: Readonly<Record<string, PhotoPathItem['field']>>,
  owner: (record: Fields) => Partial<PhotoPathItem> = () => ({}),
): PhotoPathItem[] {
  return listOf(data, member).flatMap((record) =>
    addressesOf(member, record).flatMap(({ address, field, index }) =>
      fields[field] ? { path: address, field: fields[field], index, ...owner(record) } : [],
    ),
  );
}

export const photoItemsOf = (data: Lists): PhotoPathItem[] => [
  ...itemsOf(
    data,
    'customers',
    { shop_sign_image: 'shop_sign_image', site_photos: 'site_photos' },
    ({ id }) => ({
      customerId: id as Id,
    }),
  ),
  ...itemsOf(data, 'visits', { images: 'visit_image' }, ({ id, customer_id }) => ({
    customerId: customer_id as Id,
    visitId: id as Id,
  })),
  ...itemsOf(data, 'fuelRecords', { photo_uri: 'fuel_photo' }),
];

/**
 * Returns the photos of `photoItemsOf`, plus toll receipts and photo records that no customer, visit or trip
 * shows.
 */
export function allPhotoItemsOf(data: Lists): PhotoPathItem[] {
  const items = photoItemsOf(data);
  const known = new Set(items.map(({ path }) => path));
  const trips = listOf(data, 'fuelRecords').flatMap((trip) => addressesOf('fuelRecords', trip));
  const further = [
    ...trips.map(({ address }): PhotoPathItem => ({ path: address })),
    ...listOf(data, 'photoRecords').map(({ photoUri, boundCustomerId }): PhotoPathItem => ({
      path: plainText(photoUri),
      customerId: boundCustomerId as Id,
    })),
  ];
  return [...items, ...further.filter(({ path }) => path && !known.has(path) && known.add(path))];
}

/** Reads the records that contain photos, and those of the `further` stores. */
export const readPhotoOwners = (
  further: readonly Member[] = [],
  { isMarked = false } = {},
): Promise<BackupData> =>
  readLists(['customers', 'visits', 'fuelRecords', ...further], {
    isMarked,
    onUnread: (member, error) => console.warn('[exportPhotosOnly]', member, error),
  });

/** Offered to screens; none calls it. */
export const collectAllPhotoPathsWithContext = async (): Promise<PhotoPathItem[]> =>
  photoItemsOf(await readPhotoOwners());

/**
 * Returns the photo's name in the archive. `number` counts the distinct paths before it. Every name ends in
 * ".jpg", whatever the picture is.
 */
export function buildZipPhotoFileName(item: PhotoPathItem, number: number): string {
  const { field, customerId, visitId, index = 0 } = item;
  const customer = `cust_${hasValue(customerId) ? customerId : 'unknown'}`;
  switch (field) {
    case 'shop_sign_image':
      return `${customer}_sign.jpg`;
    case 'site_photos':
      return `${customer}_site_${index}.jpg`;
    case 'visit_image':
      return `${customer}_visit_${hasValue(visitId) ? visitId : 'x'}_${index}.jpg`;
    case 'fuel_photo':
      return `fuel_${number}.jpg`;
    default:
      return `photo_${number}.jpg`;
  }
}

/** Returns a name for each distinct path, made from its first item. */
export function buildPhotoPathMapping(items: readonly PhotoPathItem[]): Map<string, string> {
  const names = new Map<string, string>();
  const give = uniqueNamer();
  for (const item of items) {
    if (!names.has(item.path)) names.set(item.path, give(buildZipPhotoFileName(item, names.size)));
  }
  return names;
}
