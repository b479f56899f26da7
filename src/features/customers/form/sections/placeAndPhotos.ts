import type { Coordinates } from '@/core/location/gcj02';
import { getPresentLocation, isLocationPermissionDenied, refreshLocation } from '@/core/location/location';
import { betterSpot, spotIn } from '@/core/location/spots';
import {
  cleanAddress,
  type PickedLocation,
  placeFoundAt,
  reverseGeocode,
  spotOf,
  spotToSave,
} from '@/features/maps';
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
import { showToast } from '@/ui/feedback/toast';

import { type CustomerForm, type FormChanges, regionOf } from '../customerFormState';
import type { FormFields } from '../FormFields';
import { detectRegionFromAddress } from '../formRules';

/** Location and site photos of the customer form. */

/** Assumed accuracy of the phone's position for album photos, which may be added far away from the customer. */
const ALBUM_METRES = 10_000;

const COORDINATES = /^\d+\.\d+\s*,\s*\d+\.\d+$/;

/** Returns the address of a position; empty when the lookup yields only coordinates. */
async function addressAt({ latitude, longitude }: Coordinates): Promise<string> {
  const address = (cleanAddress(await reverseGeocode(latitude, longitude)) ?? '').trim();
  return COORDINATES.test(address) ? '' : address;
}

const foundAddress = (address: string): FormChanges => ({
  address,
  formerAddress: null,
  ...detectRegionFromAddress(address),
});

/** Fills in the phone's position and its address. */
export async function locate(fields: FormFields, alert: AlertOperations): Promise<void> {
  const before = fields.current();
  const fill = fields.prepareLateFill();
  const known = await getPresentLocation();
  // The user needs a position now: ask again for a refused permission, or repeat a failed search.
  const isTriable = isLocationPermissionDenied() || known.timestamp !== undefined;
  const found = known.isFallback && isTriable ? await refreshLocation() : known;
  if (found.isFallback) {
    void alert.showError('定位失败', '请检查网络或稍后重试');
    return;
  }
  const here = spotIn(found)!;
  fill(placeFoundAt(fields.current(), here));
  // An address typed during the search belongs to this position, unless the user has picked a place.
  const { address: typed, latitude } = fields.current();
  const isTyped = typed !== before.address && latitude === before.latitude;
  if (isTyped) fields.change((form) => placeFoundAt(form, here));
  // A typed address is better than the one of a cell tower.
  const spot = isTyped ? null : spotToSave(fields.current());
  const address = spot && (await addressAt(spot));
  if (address) fill(foundAddress(address));
  else showToast({ kind: 'success', title: '定位成功' });
}

/** Takes over a place from the map picker. If it has no address, the typed one stays. */
export function takePickedPlace(fields: FormFields, { latitude, longitude, address }: PickedLocation): void {
  fields.change({
    latitude,
    longitude,
    reach: 0,
    formerAddress: null,
    ...(address && foundAddress(address)),
  });
}

/**
 * Returns the location for a photo's watermark, and fills it into the form where that has none. A known
 * position stays, since the photo may be added at home in the evening; an imprecise one gives way to a better
 * one nearby. For an album photo, an address counts more than the phone's position.
 */
export async function collectWatermarkInfo(fields: FormFields, isFromAlbum = false) {
  const isWanted = (form: CustomerForm) => !spotToSave(form) && !(isFromAlbum && form.address.trim());
  if (isWanted(fields.current())) {
    const found = await getPresentLocation().catch(() => null);
    if (found && !found.isFallback) {
      const here = spotIn(isFromAlbum ? { ...found, reach: ALBUM_METRES } : found)!;
      fields.change((form) =>
        isWanted(form) && betterSpot(here, spotOf(form)) === here ? placeFoundAt(form, here) : {},
      );
    }
  }
  const spot = spotOf(fields.current());
  let address = withoutSealed(fields.current()).address.trim();
  if (!address && spot) {
    address = await addressAt(spot).catch(() => '');
    if (address && !fields.current().address) fields.change(foundAddress(address));
  }
  const region = regionOf(fields.current()) || fields.current().customRegion.trim();
  return { address, coords: formatCoords(spot?.latitude ?? null, spot?.longitude ?? null), region };
}

/** Adds the photos at once. Their watermark follows when the position is known. */
export async function addPhotos(
  fields: FormFields,
  picking: Promise<readonly PickedImage[]>,
  isFromAlbum = false,
): Promise<void> {
  const photos = picking.then((picked) => picked.map(({ uri }) => uri));
  await fields.addPicked('sitePhotos', photos);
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
