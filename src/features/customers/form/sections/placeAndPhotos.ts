import type { Coordinates } from '@/core/location/gcj02';
import {
  getPresentLocation,
  isLocationPermissionDenied,
  refreshLocation,
  type UserLocation,
} from '@/core/location/location';
import { closer, isRough, spotIn } from '@/core/location/spots';
import { cleanAddress, type PickedLocation, reverseGeocode } from '@/features/maps';
import {
  addWatermarkToPhoto,
  formatCoords,
  getCurrentTimeString,
  getWatermarkSettings,
} from '@/features/photos';
import { pickImages, takePhoto } from '@/platform/imagePicker';
import type { PickedImage } from '@/platform/imagePicker/types';
import { requestPermission } from '@/platform/permissions';
import { withoutSealed } from '@/records/base/sealedText';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { type CustomerForm, type FormChanges, regionOf } from '../customerFormState';
import type { FormFields } from '../FormFields';
import { detectRegionFromAddress, placedForm } from '../formRules';

/** Where the customer is, and what it looks like there. */

/** So far from the customer a picture of the album may be added, at least. */
const ALBUM_METRES = 10_000;

const COORDINATES = /^\d+\.\d+\s*,\s*\d+\.\d+$/;

/** The address of a position; the empty text when there is only the position itself to tell. */
async function addressAt(latitude: number, longitude: number): Promise<string> {
  const address = (cleanAddress(await reverseGeocode(latitude, longitude)) ?? '').trim();
  return COORDINATES.test(address) ? '' : address;
}

/**
 * What the form takes over of where the phone is. A radio mast's place stays behind an address, which may tell more: after
 * the save the map platform is asked for that.
 */
function placeFrom(form: CustomerForm, found: UserLocation): FormChanges {
  const [known, spot] = [spotIn(placedForm(form)), spotIn(found)!];
  const { address } = form;
  return !known && isRough(spot) && address.trim() ? { former: { ...spot, address } } : closer(known, spot)!;
}

/** For the button that fills in where the phone is. */
export async function locate(fields: FormFields, alert: AlertOperations): Promise<void> {
  const fill = fields.awaiting();
  const known = await getPresentLocation();
  // A user who has refused the permission is asked once more: this press needs it.
  const spot = known.isFallback && isLocationPermissionDenied() ? await refreshLocation() : known;
  const place = spot.isFallback ? {} : placeFrom(fields.current(), spot);
  fill(place);
  const { latitude, longitude } = place;
  if (!latitude || !longitude) {
    void alert.showError('定位失败', '请检查网络或稍后重试');
    return;
  }
  const address = await addressAt(latitude, longitude);
  if (address) fill({ address, ...detectRegionFromAddress(address) });
}

/** From the map picker. A place without an address leaves the one that is typed. */
export function takePickedPlace(fields: FormFields, { latitude, longitude, address }: PickedLocation): void {
  fields.change({
    latitude,
    longitude,
    reach: 0,
    ...(address ? { address, ...detectRegionFromAddress(address) } : {}),
  });
}

/**
 * Where a photo was taken; fills in what the form did not know yet. A picture from the album may be added anywhere: an
 * address tells more of the customer's place than the phone's position does.
 */
export async function collectWatermarkInfo(fields: FormFields, isFromAlbum = false) {
  const isPlaceless = () => {
    const { address, latitude, longitude } = fields.current();
    return !(latitude && longitude) && !(isFromAlbum && address.trim());
  };
  let here: Coordinates | null = null;
  if (isPlaceless()) {
    const found = await getPresentLocation().catch(() => null);
    if (found && !found.isFallback && isPlaceless()) {
      here = found;
      const place = isFromAlbum ? { ...found, reach: ALBUM_METRES } : found;
      fields.change((form) => placeFrom(form, place));
    }
  }
  const { latitude = null, longitude = null } = spotIn(fields.current()) ?? here ?? {};
  let address = withoutSealed(fields.current()).address.trim();
  if (!address && latitude && longitude) {
    address = await addressAt(latitude, longitude).catch(() => '');
    if (address && !fields.current().address) fields.change({ address, ...detectRegionFromAddress(address) });
  }
  const region = regionOf(fields.current()) || fields.current().customRegion.trim();
  return { address, coords: formatCoords(latitude, longitude), region };
}

/** Photos show as soon as they are there; the watermark, which has to wait for the position, follows. */
export async function addPhotos(
  fields: FormFields,
  picking: Promise<readonly PickedImage[]>,
  isFromAlbum = false,
): Promise<void> {
  const photos = picking.then((picked) => picked.map(({ uri }) => uri));
  await fields.arrival('sitePhotos', photos);
  void mark(fields, await photos, isFromAlbum);
}

async function mark(fields: FormFields, photos: readonly string[], isFromAlbum: boolean): Promise<void> {
  const settings = await getWatermarkSettings();
  if (photos.length === 0 || !settings.enabled) return;
  const place = await collectWatermarkInfo(fields, isFromAlbum);
  const failure = isFromAlbum ? '相册照片水印添加失败，使用原图:' : '水印添加失败，使用原图:';
  for (const photo of photos) {
    const info = { time: getCurrentTimeString(), ...place };
    const marked = await addWatermarkToPhoto(photo, settings, info).catch((error: unknown) => {
      console.warn(failure, error);
      return photo;
    });
    if (marked === photo) continue;
    fields.change(({ sitePhotos }) => ({
      sitePhotos: sitePhotos.map((other) => (other === photo ? marked : other)),
    }));
  }
}

export async function photograph(fields: FormFields, alert: AlertOperations): Promise<void> {
  try {
    if (!(await requestPermission('camera'))) {
      void alert.showWarning('权限不足', '请授权相机权限');
      return;
    }
    const taking = takePhoto().then((photo) => (photo ? [photo] : []));
    await addPhotos(fields, taking);
  } catch {
    void alert.showError('拍照失败', '请重试');
  }
}

export async function pickPhotos(fields: FormFields, alert: AlertOperations): Promise<void> {
  try {
    await requestPermission('photos').catch(() => false);
    await addPhotos(fields, pickImages(), true);
  } catch (error) {
    console.warn('从相册选择失败:', error);
    void alert.showWarning('错误', '从相册选择失败');
  }
}
