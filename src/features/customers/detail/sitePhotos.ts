import { getAppMode } from '@/core/session/connectionMode';
import { isValidImageUri } from '@/features/photos';
import { readSitePhotoEntries, sitePhotoAddress, type SitePhotoEntry } from '@/records/base/sitePhotos';
import type { Customer } from '@/records/base/types';
import { keptAddress, withSmallFile } from '@/records/files/keptFiles';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import { getLocalCustomerById, isLocalOnlyId } from '@/records/customers';
import { resolvePhotoUri } from '@/records/photos';

/** A photo of the customer's premises, stored in the customer's record. */
export interface SitePhoto {
  /** `address`, resolved for display. */
  uri: string;
  caption: string;
  /** The address as stored in the record. */
  address: string;
}

/** Returns the picture of the shop sign, which older customers have in place of a list; empty without one. */
const signImage = ({ shop_sign_image, shopSignImage }: Customer): string =>
  [shop_sign_image, shopSignImage].find(isValidImageUri) ?? '';

const presentPhotos = (customer: Customer): SitePhotoEntry[] => {
  const photos = readSitePhotoEntries(customer.site_photos);
  const sign = signImage(customer);
  return photos.length === 0 && sign ? [sign] : photos;
};

export const shownSitePhotos = (customer: Customer): SitePhoto[] =>
  presentPhotos(customer)
    .map((photo) => ({
      photo,
      address: sitePhotoAddress(photo),
      uri: resolvePhotoUri(sitePhotoAddress(photo)),
    }))
    .filter(({ uri }) => isValidImageUri(uri))
    .map(({ photo, ...shown }, index) => ({
      ...shown,
      caption: (typeof photo === 'object' && photo.name) || `照片-${index + 1}`,
    }));

/**
 * Copies photos that stay on the phone into permanent files and leaves out those that can't be read. Photos
 * that will be uploaded are returned as they are.
 */
async function storable(customerId: string, uris: readonly string[]): Promise<string[]> {
  if (!isLocalOnlyId(customerId) && (await getAppMode()) === 'network') return [...uris];
  const stored: string[] = [];
  for (const uri of uris) {
    await withSmallFile(uri, (small) => keptAddress(small.uri)).then(
      (address) => stored.push(address),
      (error: unknown) => console.error('Failed to add site photo:', error),
    );
  }
  return stored;
}

/** Adds the photos that can be stored; `isWhole` is false when some of them couldn't be. */
export async function addSitePhotos(
  customerId: string,
  uris: readonly string[],
): Promise<{ customer: Customer | null; isWhole: boolean }> {
  const added = await storable(customerId, uris);
  const isWhole = added.length === uris.length;
  if (added.length === 0) return { customer: null, isWhole };
  // The shop sign is shown only while the list is empty, so it becomes the list's first photo.
  const customer = await getLocalCustomerById(customerId);
  const isEmpty = readSitePhotoEntries(customer?.site_photos).length === 0;
  const sign = customer && isEmpty ? signImage(customer) : '';
  const change = { added: sign ? [sign, ...added] : added };
  return { customer: await changeSitePhotos(customerId, change), isWhole };
}

export async function removeSitePhoto(customerId: string, { address }: SitePhoto): Promise<Customer> {
  const customer = await getLocalCustomerById(customerId);
  // A removed shop sign is also cleared in its own field, or it would reappear once the list is empty.
  const isSign = customer !== null && address === signImage(customer);
  return changeSitePhotos(customerId, { removed: [address] }, isSign ? { shop_sign_image: null } : {});
}
