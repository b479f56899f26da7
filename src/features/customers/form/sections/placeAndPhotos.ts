import {
  getPresentLocation,
  isLocationPermissionDenied,
  placeFor,
  refreshLocation,
} from '@/core/location/location';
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

import { regionOf } from '../customerFormState';
import type { FormFields } from '../FormFields';
import { detectRegionFromAddress } from '../formRules';

/** Where the customer is, and what it looks like there. */

const COORDINATES = /^\d+\.\d+\s*,\s*\d+\.\d+$/;

/** The address of a position; the empty text when there is only the position itself to tell. */
async function addressAt(latitude: number, longitude: number): Promise<string> {
  const address = (cleanAddress(await reverseGeocode(latitude, longitude)) ?? '').trim();
  return COORDINATES.test(address) ? '' : address;
}

/** For the button that fills in where the phone is. */
export async function locate(fields: FormFields, alert: AlertOperations): Promise<void> {
  const fill = fields.awaiting();
  const known = await getPresentLocation();
  // A user who has refused the permission is asked once more: this press needs it.
  const spot = known.isFallback && isLocationPermissionDenied() ? await refreshLocation() : known;
  if (spot.isFallback) {
    void alert.showError('定位失败', '请检查网络或稍后重试');
    return;
  }
  const { latitude, longitude } = placeFor(fields.current(), spot);
  fill({ latitude, longitude });
  const address = await addressAt(latitude, longitude);
  if (address) fill({ address, ...detectRegionFromAddress(address) });
}

/** From the map picker. A place without an address leaves the one that is typed. */
export function takePickedPlace(fields: FormFields, { latitude, longitude, address }: PickedLocation): void {
  fields.change({
    latitude,
    longitude,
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
  if (isPlaceless()) {
    const spot = await getPresentLocation().catch(() => null);
    if (spot && !spot.isFallback && isPlaceless())
      fields.change({ latitude: spot.latitude, longitude: spot.longitude });
  }
  const { latitude, longitude } = fields.current();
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
