import { inTurn, sharedRun } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { getAppMode } from '@/core/session/connectionMode';
import { isNetLoggedIn } from '@/core/session/netToken';
import { uploadPhoto } from '@/records/files/photoParts';

import { arePhotosUploaded } from './modes';
import { detailsOf, listNetPhotos, type NetPhoto, postPhoto, withPhotosOfBackend } from './onBackend';
import { findOnPhone, getLocalPhotoRecordsOnly, patchOnPhone } from './onPhone';
import { isUnsent, type PhotoRecord } from './record';
import { isOwnPhoto, whoseTest } from './whose';

async function send(uri: string) {
  try {
    return { remoteUri: await uploadPhoto(uri), uploaded: true, uploadError: undefined };
  } catch (error) {
    console.warn('[photoStorage] 照片上传失败:', error);
    return { uploaded: false, uploadError: messageOf(error) };
  }
}

/**
 * Returns the photo's current record. Null when it was deleted, the session has ended, or a colleague has
 * signed in while something was being sent.
 */
async function findOwn(id: string): Promise<PhotoRecord | null> {
  const record = await findOnPhone(id);
  return record && (await isNetLoggedIn()) && (await isOwnPhoto(record)) ? record : null;
}

const underWay = new Map<string, Promise<boolean | null>>();

/**
 * Uploads a picture and stores the result in its record; returns null when there is nothing to upload.
 * Simultaneous calls for the same photo share one upload.
 */
function uploadPicture(id: string): Promise<boolean | null> {
  const upload = async () => {
    const record = await findOwn(id);
    if (!record || !isUnsent(record)) return null;
    const outcome = await send(record.photoUri);
    await patchOnPhone(id, outcome);
    return outcome.uploaded;
  };
  const run = underWay.get(id) ?? upload().finally(() => underWay.delete(id));
  underWay.set(id, run);
  return run;
}

/**
 * Sends the requests for a photo one after another. Otherwise its deletion could overtake the request with its
 * record, which would create it again.
 */
export const inPhotoTurn = <Result>(id: string, work: () => Promise<Result>): Promise<Result> =>
  inTurn(`photo ${id}`, work);

/**
 * Sends a photo's record to the backend. If it `isKnown` there, the customer is left out, since a colleague or
 * another phone may have changed it.
 */
async function reportPhoto(id: string, isKnown = false): Promise<void> {
  const record = await findOwn(id);
  if (!record) return;
  const details = detailsOf(record);
  await postPhoto(id, isKnown ? { ...details, customerId: undefined, customerName: undefined } : details);
  if (details.fileUrl) await patchOnPhone(id, { metaSynced: true });
}

const listeners = new Set<() => void>();
const announce = () => [...listeners].forEach((listener) => listener());

/**
 * Calls the listener after each attempt to upload photos in the background. Returns a function that removes it.
 */
export function onPhotosSent(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/**
 * Uploads a newly stored photo, if the backend accepts pictures, and its record. Never fails; a picture that
 * couldn't be uploaded is sent by the next run.
 */
export async function sendPhoto({ id }: Pick<PhotoRecord, 'id'>): Promise<void> {
  try {
    if ((await getAppMode()) !== 'network') return;
    if (await arePhotosUploaded()) await uploadPicture(id);
    await inPhotoTurn(id, () => reportPhoto(id));
  } catch (error) {
    console.warn('[photoStorage] 照片信息同步失败:', error);
  }
  announce();
}

async function ownOf(records: readonly PhotoRecord[]): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  return records.filter((record) => whose(record) === 'own');
}

/** Returns null when the photos can't be read. */
const photosOnBackend = (): Promise<NetPhoto[] | null> =>
  listNetPhotos().catch((error: unknown) => {
    console.warn('[photoStorage] 拍照记录拉取失败:', error);
    return null;
  });

/**
 * Sends the records of uploaded pictures. The connection may have been lost in between, leaving the backend
 * with a picture but no record.
 */
async function reportPictures(): Promise<void> {
  const waiting = (await ownOf(await getLocalPhotoRecordsOnly())).filter(
    ({ uploaded, remoteUri, metaSynced }) => uploaded && remoteUri && !metaSynced,
  );
  if (waiting.length === 0 || (await getAppMode()) !== 'network') return;
  const answered = await photosOnBackend();
  // Without the backend's photos, one that a colleague has linked to a customer would seem new, and lose that
  // link.
  if (!answered) return;
  const known = new Set(answered.map(({ id }) => id));
  for (const { id } of waiting) {
    await inPhotoTurn(id, () => reportPhoto(id, known.has(id))).catch((error: unknown) =>
      console.warn('[photoStorage] 照片信息同步失败:', error),
    );
  }
}

export interface UploadRetryResult {
  ok: number;
  fail: number;
}

/**
 * Uploads the given photos unless they were uploaded or deleted since they were selected. Throws only when the
 * phone's list can't be written.
 */
export async function uploadPhotoRecords(ids: readonly string[]): Promise<UploadRetryResult> {
  const result: UploadRetryResult = { ok: 0, fail: 0 };
  for (const id of ids) {
    const isSent = await uploadPicture(id);
    if (isSent !== null) result[isSent ? 'ok' : 'fail']++;
  }
  await reportPictures();
  announce();
  return result;
}

export async function countPhotosToUpload(): Promise<number> {
  return (await arePhotosUploaded()) ? (await photosToSend(await getLocalPhotoRecordsOnly())).length : 0;
}

/** Returns the user's own photos whose picture is still only on this phone. */
export const photosToSend = async (records: readonly PhotoRecord[]): Promise<PhotoRecord[]> =>
  (await ownOf(records)).filter(isUnsent);

/**
 * Uploads all pictures of the signed-in account that are still only on the phone. Simultaneous calls share one
 * run.
 */
export const retryUploadUnuploaded = sharedRun(async (): Promise<UploadRetryResult> => {
  if (!(await arePhotosUploaded())) return { ok: 0, fail: 0 };
  // The backend may already have the picture of a photo that was restored from a backup.
  const own = await getLocalPhotoRecordsOnly();
  const waiting = await photosToSend(await withPhotosOfBackend(own, (await photosOnBackend()) ?? []));
  return uploadPhotoRecords(waiting.map(({ id }) => id));
});
