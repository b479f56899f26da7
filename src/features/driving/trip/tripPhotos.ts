import { NoAnswerError } from '@/core/backend/apiClient';
import { runWhileBackendAnswers } from '@/core/backend/silence';
import { pickImages, takePhoto } from '@/platform/imagePicker';
import { requestPermission } from '@/platform/permissions';
import { isStorageFull } from '@/platform/shared/storageFull';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import type { FuelRecord } from '@/records/driving';
import {
  deletePhotoFile,
  getPhotoStorageMode,
  savePhotoFile,
  unusedPhotoId,
  uploadPhoto,
} from '@/records/photos';
import { showAlert } from '@/ui/dialogs';

import { photoOf, receiptsOf } from '../values';
import type { TripForm } from './tripForm';

/** The odometer photo and the toll receipts of a trip: how they are picked, and how they are kept. */

/** Takes a photo; null when none was taken. `refusal` is shown when the camera isn't allowed. */
export async function photograph(refusal: string): Promise<string | null> {
  if (await requestPermission('camera')) return (await takePhoto())?.uri ?? null;
  showAlert('权限不足', refusal);
  return null;
}

/**
 * Lets the user pick photos, any number without a limit. The system's picker also works without the permission.
 */
export async function pickFromLibrary(limit?: number): Promise<string[]> {
  await requestPermission('photos').catch(() => false);
  return (await pickImages({ limit })).map(({ uri }) => uri);
}

interface KeptPicture {
  /** The file on this phone; empty for what is only on the backend. */
  local: string;
  /** The backend's address where it has the picture, else the file. */
  shown: string;
  isUnsent: boolean;
}

/** Thrown when a photo can't be stored. The message is shown to the user. */
class PhotoNotKeptError extends Error {
  constructor(cause: unknown) {
    super(`照片未能保存${isStorageFull(cause) ? '：手机存储空间不足，请清理后重试' : '，请重试'}`, { cause });
  }
}

export const photoFailure = (error: unknown, otherwise: string): string =>
  error instanceof PhotoNotKeptError ? error.message : otherwise;

/** Stores the pictures of one save. */
class Keeper {
  private readonly copies: string[] = [];

  /**
   * `silence` aborts the uploads when the backend stops answering. Without it the pictures are only stored on
   * the phone.
   */
  constructor(private readonly silence?: AbortSignal) {}

  /**
   * Stores a picture. Throws when a new one can be neither copied nor uploaded, since the phone empties the
   * folder it is in. One that the trip already has (`isStored`) keeps the best address available.
   */
  async keep(uri: string, idAt: (attempt: number) => string, isStored: boolean): Promise<KeptPicture> {
    if (!uri || isRemoteAddress(uri)) return { local: '', shown: uri, isUnsent: false };
    let [local, failure]: [string, unknown] = [uri, null];
    if (!uri.includes('/photos/')) {
      try {
        local = await savePhotoFile(uri, await unusedPhotoId(idAt));
        this.copies.push(local);
      } catch (error) {
        console.warn('行车照片未能保存到本机:', error);
        if (!isStored) [local, failure] = ['', error];
      }
    }
    let isUnsent = false;
    if (this.silence) {
      try {
        return { local, shown: await uploadPhoto(local || uri, this.silence), isUnsent };
      } catch (error) {
        // There is no connection, so the trip itself would get no answer either.
        if (this.silence.aborted) throw new NoAnswerError();
        console.warn('行车照片上传失败:', error);
        isUnsent = !isStored;
      }
    }
    if (!local) throw new PhotoNotKeptError(failure);
    return { local, shown: local, isUnsent };
  }

  /** Deletes the copies of a save that failed. */
  async dropCopies(): Promise<void> {
    for (const uri of this.copies) await deletePhotoFile(uri);
  }
}

interface KeptPhotos {
  photos: Pick<FuelRecord, 'photo_uri' | 'photo_local_uri' | 'toll_photos'>;
  /** A picture that was picked for this save did not reach the backend. */
  hasUnsent: boolean;
}

/** Stores the pictures of the form. `stored` is the trip that is being edited. */
export async function keepPhotos(form: TripForm, stored?: FuelRecord): Promise<KeptPhotos> {
  const isOnPhone = (uri: string) => uri !== '' && !isRemoteAddress(uri);
  const isUploaded =
    (await getPhotoStorageMode()) === 'server' && [form.photoUri, ...form.tollPhotoUris].some(isOnPhone);
  const keepAll = (silence?: AbortSignal) => keepEach(form, stored, new Keeper(silence));
  return isUploaded ? runWhileBackendAnswers(keepAll) : keepAll();
}

/** Stores the pictures one after the other. */
async function keepEach(form: TripForm, stored: FuelRecord | undefined, keeper: Keeper): Promise<KeptPhotos> {
  const name = stored?.id ?? Date.now();
  try {
    const isUnchanged = stored !== undefined && form.photoUri === photoOf(stored);
    const photoId = (attempt: number) => (attempt === 0 ? `fuel_${name}` : `fuel_${name}_${attempt}`);
    const photo = await keeper.keep(form.photoUri, photoId, isUnchanged);
    let hasUnsent = photo.isUnsent;

    const toll_photos: string[] = [];
    for (const uri of form.businessTrip ? form.tollPhotoUris : []) {
      const receiptId = (attempt: number) => `fuel_toll_${name}_${toll_photos.length + attempt}`;
      const isKept = stored !== undefined && receiptsOf(stored).includes(uri);
      const receipt = await keeper.keep(uri, receiptId, isKept);
      hasUnsent ||= receipt.isUnsent;
      toll_photos.push(receipt.shown);
    }

    const photo_local_uri = isUnchanged ? (stored.photo_local_uri ?? '') : photo.local;
    return { photos: { photo_uri: photo.shown, photo_local_uri, toll_photos }, hasUnsent };
  } catch (error) {
    await keeper.dropCopies();
    throw error;
  }
}
