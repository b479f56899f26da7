import { pickImages, takePhoto } from '@/platform/imagePicker';
import { requestPermission } from '@/platform/permissions';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import type { FuelRecord } from '@/records/driving';
import { getPhotoStorageMode, savePhotoFile, unusedPhotoId, uploadPhoto } from '@/records/photos';
import { showAlert } from '@/ui/dialogs';

import { photoOf, receiptsOf } from '../values';
import type { TripForm } from './tripForm';

/** The odometer photo and the toll receipts of a trip: how they are picked, and how they are kept. */

/** Null when none was taken; `refusal` is said when the camera is not allowed. */
export async function photograph(refusal: string): Promise<string | null> {
  if (await requestPermission('camera')) return (await takePhoto())?.uri ?? null;
  showAlert('权限不足', refusal);
  return null;
}

/** Any number without a limit. The system's picker also works without the permission. */
export async function pickFromLibrary(limit?: number): Promise<string[]> {
  await requestPermission('photos').catch(() => false);
  return (await pickImages({ limit })).map(({ uri }) => uri);
}

const NOTES = {
  photo: { copy: '油费照片持久化失败，回退使用原路径:', upload: '油费照片上传失败，先存本地路径:' },
  receipt: { copy: '高速费照片持久化失败，回退原路径:', upload: '高速费照片上传失败，先存本地路径:' },
};

interface KeptPicture {
  /** The file on this phone; empty for what is only on the backend. */
  local: string;
  /** The backend's address where it has the picture, else the file. */
  shown: string;
  isUnsent: boolean;
}

/** Never fails: a picture that cannot be copied or sent stays at the best address there is. */
async function keepPicture(
  uri: string,
  kind: keyof typeof NOTES,
  idAt: (attempt: number) => string,
  isUploaded: boolean,
): Promise<KeptPicture> {
  if (!uri || isRemoteAddress(uri)) return { local: '', shown: uri, isUnsent: false };
  let local = uri;
  try {
    if (!uri.includes('/photos/')) local = await savePhotoFile(uri, await unusedPhotoId(idAt));
  } catch (error) {
    console.warn(NOTES[kind].copy, error);
  }
  try {
    return { local, shown: isUploaded ? await uploadPhoto(local) : local, isUnsent: false };
  } catch (error) {
    console.warn(NOTES[kind].upload, error);
    return { local, shown: local, isUnsent: true };
  }
}

export interface KeptPhotos {
  photos: Pick<FuelRecord, 'photo_uri' | 'photo_local_uri' | 'toll_photos'>;
  /** A picture that was picked for this save did not reach the backend. */
  hasUnsent: boolean;
}

/** One picture after the other. `stored` is the trip that is being edited. */
export async function keepPhotos(form: TripForm, stored?: FuelRecord): Promise<KeptPhotos> {
  const name = stored?.id ?? Date.now();
  const isUploaded = (await getPhotoStorageMode()) === 'server';

  const photoId = (attempt: number) => (attempt === 0 ? `fuel_${name}` : `fuel_${name}_${attempt}`);
  const photo = await keepPicture(form.photoUri, 'photo', photoId, isUploaded);
  const isUnchanged = stored !== undefined && form.photoUri === photoOf(stored);
  let hasUnsent = photo.isUnsent && !isUnchanged;

  const toll_photos: string[] = [];
  for (const uri of form.businessTrip ? form.tollPhotoUris : []) {
    const receiptId = (attempt: number) => `fuel_toll_${name}_${toll_photos.length + attempt}`;
    const receipt = await keepPicture(uri, 'receipt', receiptId, isUploaded);
    hasUnsent ||= receipt.isUnsent && !(stored && receiptsOf(stored).includes(uri));
    toll_photos.push(receipt.shown);
  }

  const photo_local_uri = isUnchanged ? (stored.photo_local_uri ?? '') : photo.local;
  return { photos: { photo_uri: photo.shown, photo_local_uri, toll_photos }, hasUnsent };
}
