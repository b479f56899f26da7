import { currentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { currentUser } from '@/core/session/signedIn';
import { firstTruthy } from '@/records/base/fields';
import { answerOrLast, lastAnswer } from '@/records/base/answers/lastAnswers';
import type { Customer } from '@/records/base/types';
import { onDraftCompleted } from '@/records/customers';
import { presentId } from '@/records/queue';

import { bindCustomerToPhoto, bindingsOfDraft, withWaitingBindings } from './binding';
import { photosBeingDeleted } from './deleting';
import { isCameraUploadOn } from './modes';
import { listNetPhotos, MOST_PHOTOS, type NetPhoto, PHOTO_LIST, withPhotosOfBackend } from './onBackend';
import { addOnPhone, readPhotoRecordsOnPhone, readWaitingOfOthers } from './onPhone';
import { boundNameOf, byCaptureTime, type PhotoRecord } from './record';
import { whoseTest } from './whose';

/**
 * Site photos taken with the camera. Pictures and records are stored on the phone. In the network edition the
 * backend gets the records as well, and the pictures if it accepts them.
 */
export { BINDING_PART, bindCustomerToPhoto, bindingPart, bindPhoto } from './binding';
export { deletePhotoRecord, deletePhotoRecords } from './deleting';
export {
  deletePhotoFile,
  PICTURE_FOLDERS,
  RESTORED_FOLDER,
  saveMarkedPhotoFile,
  savePhotoFile,
  unusedPhotoId,
} from './files';
export {
  arePhotosUploaded,
  getPhotoAutoClean,
  getPhotoStorageMode,
  isCameraUploadOn,
  isCameraUploadOnStrict,
  setPhotoStorageMode,
} from './modes';
export {
  getLocalPhotoRecordsOnly,
  readPhotoRecordsOnPhone,
  removeOfflinePhotoRecords,
  savePhotoRecords,
  changePhotoRecords,
} from './onPhone';
export {
  boundNameOf,
  byCaptureTime,
  captureTime,
  generatePhotoId,
  isLocalUri,
  photoDisplayUri,
  type PhotoRecord,
  resolvePhotoUri,
} from './record';
export { isOwnPhoto, ownerFields } from './whose';
export { MOST_PHOTOS } from './onBackend';
export { uploadPhoto } from '@/records/files/photoParts';
export {
  countPhotosToUpload,
  onPhotosSent,
  photosToSend,
  retryUploadUnuploaded,
  sendPhoto,
  uploadPhotoRecords,
  type UploadRetryResult,
} from './uploads';

interface PhotoListing {
  records: PhotoRecord[];
  /** Whether the backend's list was cut off at its limit, so that older photos may be missing. */
  isCut: boolean;
}

/**
 * Combines the phone's photos with the backend's. Those that colleagues have taken with this phone are only
 * listed when the backend shows them to the user.
 */
async function joined(
  onPhone: readonly PhotoRecord[],
  answered: readonly NetPhoto[],
): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  const shown = new Set(answered.map(({ id }) => id));
  const own = onPhone.filter((record) => whose(record) === 'own' || shown.has(record.id));
  const deleted = await photosBeingDeleted();
  const present = answered.filter(({ id }) => !deleted.has(id));
  const records = await withWaitingBindings(await withPhotosOfBackend(own, present));
  return records.sort(byCaptureTime);
}

/** Throws when the phone's or the backend's photos can't be read. */
export async function readPhotoListing(): Promise<PhotoListing> {
  const onPhone = await readPhotoRecordsOnPhone();
  if ((await getAppMode()) === 'offline') return { records: onPhone, isCut: false };
  const answered = await listNetPhotos();
  return { records: await joined(onPhone, answered), isCut: answered.length >= MOST_PHOTOS };
}

/** Works like `getPhotoRecords`, but throws on failure. */
const readPhotoRecords = async (): Promise<PhotoRecord[]> => (await readPhotoListing()).records;

const emptyWithNote = (error: unknown): PhotoRecord[] => {
  console.warn('[photoStorage] 拍照记录读取失败:', error);
  return [];
};

/**
 * Reads photos for display. `isWhole` is false when the backend hasn't answered: the result is then the phone's
 * own photos and the backend's last known ones. Throws when there are neither.
 */
export async function readPhotoList(): Promise<PhotoListing & { isWhole: boolean }> {
  const onPhone = await readPhotoRecordsOnPhone().catch(emptyWithNote);
  if ((await getAppMode()) === 'offline') return { records: onPhone, isWhole: true, isCut: false };
  const otherwise = () => (onPhone.length > 0 ? [] : null);
  const [{ value, isAnswered }] = await Promise.all([
    answerOrLast(PHOTO_LIST, listNetPhotos, { otherwise }),
    // `joined` needs this as well. Asking now avoids a second wait on a slow connection.
    isCameraUploadOn(),
  ]);
  return {
    records: await joined(onPhone, value),
    isWhole: isAnswered,
    isCut: value.length >= MOST_PHOTOS,
  };
}

/** Returns all photos of the edition, newest first, or an empty list when they can't be read. */
export async function getPhotoRecords(): Promise<PhotoRecord[]> {
  try {
    return (await readPhotoList()).records;
  } catch (error) {
    console.warn('[photoStorage] 拍照记录读取失败:', error);
    return [];
  }
}

/** Offered to features; none calls it. */
export const getUnboundPhotoRecords = async (): Promise<PhotoRecord[]> =>
  (await getPhotoRecords()).filter(({ boundCustomerId }) => !boundCustomerId);

/**
 * Binds all photos of one customer to another, including those that a colleague still has to upload from this
 * phone. Throws when they can't be read or one can't be moved.
 */
export async function movePhotoRecords(fromId: string, to: Customer): Promise<void> {
  const photos = [...(await readWaitingOfOthers()), ...(await readPhotoRecords())];
  for (const { id, boundCustomerId } of new Map(photos.map((photo) => [photo.id, photo])).values()) {
    if (presentId(String(boundCustomerId)) !== presentId(fromId)) continue;
    if (!(await bindCustomerToPhoto(id, to.id, boundNameOf(to)))) throw new Error('拍照记录未能转移');
  }
}

onDraftCompleted({
  partsFor: bindingsOfDraft,
  /**
   * If the backend's list wasn't loaded yet, the draft may also have photos taken with other phones. They are
   * moved now.
   */
  async follow(draftId, customer) {
    if ((await getAppMode()) === 'network' && lastAnswer(PHOTO_LIST) === undefined)
      await movePhotoRecords(draftId, customer);
  },
});

async function withPhotographer(record: PhotoRecord): Promise<PhotoRecord> {
  const user = (await currentUser.read()) ?? {};
  const name = firstTruthy(user, 'real_name', 'display_name', 'phone');
  return {
    ...record,
    userId: record.userId || String(user.id ?? ''),
    uploaderName: record.uploaderName || String(name ?? ''),
  };
}

/** Stores a new photo on the phone and returns the stored record. Call `sendPhoto` to upload it. */
export async function savePhotoRecord(given: PhotoRecord): Promise<PhotoRecord> {
  const record: PhotoRecord = { ...(await withPhotographer(given)), account: await currentAccount() };
  await addOnPhone(record);
  return record;
}

/** Does nothing, since records stay until the user deletes them. Offered to features; none calls it. */
export const pruneOldPhotoRecords = async (): Promise<number> => 0;
