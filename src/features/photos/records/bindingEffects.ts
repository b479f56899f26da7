import { spotIn } from '@/core/location/spots';
import { placeCustomer, placeFoundAt } from '@/features/maps';
import { trimmedText } from '@/records/base/fields';
import { readSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFields, Visit } from '@/records/base/types';
import {
  addLocalVisit,
  BOUND_PHOTO_NOTE,
  getLocalVisits,
  opensOnlyInForm,
  visitsOfDay,
} from '@/records/customers';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import { captureTime, photoDisplayUri, type PhotoRecord, resolvePhotoUri } from '@/records/photos';

/**
 * Adds to a customer what comes with a photo bound to it: the picture, the position, and a visit on that day.
 */

export type Question = (title: string, message: string) => Promise<boolean>;

/** Returns null for a photo without a position. */
export function placeByPhoto(customer: Customer, photo: PhotoRecord) {
  const spot = spotIn({ ...photo, accuracy: photo.accuracy ?? 0 });
  return spot && placeFoundAt(customer, spot);
}

/** Fills in what the customer lacks. Asks the user before overwriting anything. */
async function placeFields(customer: Customer, photo: PhotoRecord, ask: Question): Promise<CustomerFields> {
  const { address, latitude, longitude } = photo;
  const fields: CustomerFields = {};
  const addresses = `该客户已有地址：${customer.address}\n\n是否使用照片位置覆盖？\n照片位置：${address}`;
  const isOther = address && address.trim() !== trimmedText(customer.address);
  if (isOther && (!customer.address || (await ask('覆盖地址', addresses)))) {
    fields.address = fields.detail_address = address;
  }
  const coordinates = '该客户已有经纬度坐标，是否使用照片坐标覆盖？';
  if (latitude && (!Number(customer.latitude) || (await ask('覆盖坐标', coordinates)))) {
    fields.latitude = latitude;
  }
  if (longitude && (!Number(customer.longitude) || fields.latitude)) fields.longitude = longitude;
  return fields;
}

function lacksPicture(customer: Customer, photo: PhotoRecord): boolean {
  const own = [photoDisplayUri(photo), photo.photoUri].map(resolvePhotoUri);
  const isOwn = (address: string) => own.includes(resolvePhotoUri(address));
  return Boolean(photoDisplayUri(photo)) && !readSitePhotos(customer.site_photos).some(isOwn);
}

/** Stores only changed fields. Throws on failure. */
export async function addPhotoToCustomer(
  customer: Customer,
  photo: PhotoRecord,
  ask: Question,
): Promise<void> {
  const added = lacksPicture(customer, photo) ? [photoDisplayUri(photo)] : [];
  const found = placeByPhoto(customer, photo);
  // Indoors, the position may come from a cell tower only. What is known about the customer is then more
  // accurate.
  const usesPhotoPlace = !found || found.formerAddress === null;
  const place = usesPhotoPlace ? await placeFields(customer, photo, ask) : {};
  if (added.length + Object.keys(place).length > 0) await changeSitePhotos(customer.id, { added }, place);
  if (!usesPhotoPlace) void placeCustomer(customer.id, { ...customer, region: customer.route, ...found });
}

/** Returns the customer's visits, or an empty list when they can't be read. */
export const tryReadVisits = (customerId: string): Promise<Visit[]> =>
  getLocalVisits(customerId, { withImages: false }).catch(() => []);

/**
 * Adds a visit for the day the photo was taken, unless there is one. Returns whether it did, or null for a
 * draft, which can't have visits.
 */
export async function makeUpVisit(
  customerId: string,
  photo: PhotoRecord,
  visits = tryReadVisits(customerId),
): Promise<boolean | null> {
  if (await opensOnlyInForm(customerId)) return null;
  const visitDate = captureTime(photo) || new Date().toISOString();
  const photographer = { id: photo.userId, name: photo.uploaderName };
  if (visitsOfDay(await visits, visitDate, photographer).length > 0) return false;
  const visit = {
    visitDate,
    visitType: '实地拜访',
    content: BOUND_PHOTO_NOTE,
    ...(photo.uploaderName && { created_by: photo.uploaderName }),
  };
  await addLocalVisit(customerId, visit);
  return true;
}
