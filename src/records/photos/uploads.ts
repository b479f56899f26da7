import { inTurn, sharedRun } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { getAppMode } from '@/core/session/connectionMode';
import { isNetLoggedIn } from '@/core/session/netToken';
import { uploadImage } from '@/records/files/photoParts';

import { arePhotosUploaded } from './modes';
import { detailsOf, listNetPhotos, postPhoto, withPhotosOfBackend } from './onBackend';
import { findOnPhone, getLocalPhotoRecordsOnly, patchOnPhone } from './onPhone';
import { isUnsent, type PhotoRecord } from './record';
import { isOwnPhoto, whoseTest } from './whose';

async function send(uri: string) {
  try {
    return { remoteUri: await uploadImage(uri), uploaded: true, uploadError: undefined };
  } catch (error) {
    console.warn('[photoStorage] 照片上传失败:', error);
    return { uploaded: false, uploadError: messageOf(error) };
  }
}

/** As it is by now: while something was sent it may have been deleted, the session has ended, or somebody else signed in. */
async function findOwn(id: string): Promise<PhotoRecord | null> {
  const record = await findOnPhone(id);
  return record && (await isNetLoggedIn()) && (await isOwnPhoto(record)) ? record : null;
}

const underWay = new Map<string, Promise<boolean | null>>();

/**
 * Sends a picture and notes on its record what came of it; null when there is nothing to send. The camera and the next run
 * may ask for the same one: they share its upload.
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

/** Requests about one photo go one after the other: its deletion must not overtake its report, which would make it anew. */
export const inPhotoTurn = <Result>(id: string, work: () => Promise<Result>): Promise<Result> =>
  inTurn(`photo ${id}`, work);

/** Tells the backend of a photo. One that it `isKnown` to may have been bound there since, by a colleague or another phone. */
async function reportPhoto(id: string, isKnown = false): Promise<void> {
  const record = await findOwn(id);
  if (!record) return;
  const details = detailsOf(record);
  await postPhoto(id, isKnown ? { ...details, customerId: undefined, customerName: undefined } : details);
  if (details.fileUrl) await patchOnPhone(id, { metaSynced: true });
}

const listeners = new Set<() => void>();
const announce = () => [...listeners].forEach((listener) => listener());

/** Hears when photos were sent behind, or could not be; answers what ends that. */
export function onPhotosSent(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/**
 * Sends a photo that was just stored, as far as the backend takes it, and tells the backend of it. Never fails: a picture
 * that did not get through is sent by the next run.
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

/** The line may break between a picture and its record: then the backend holds a picture and knows nothing of it. */
async function reportPictures(): Promise<void> {
  const waiting = (await ownOf(await getLocalPhotoRecordsOnly())).filter(
    ({ uploaded, remoteUri, metaSynced }) => uploaded && remoteUri && !metaSynced,
  );
  if (waiting.length === 0 || (await getAppMode()) !== 'network') return;
  const known = new Set((await listNetPhotos(false)).map(({ id }) => id));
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
 * Sends those of these pictures that still wait: the list in which they were ticked may be older than their upload or
 * deletion. Fails only when the phone's list can't be written.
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

/** The user's own photos whose picture is still only on this phone. */
export const photosToSend = async (records: readonly PhotoRecord[]): Promise<PhotoRecord[]> =>
  (await ownOf(records)).filter(isUnsent);

/** Sends every picture of the signed-in account that is still only on the phone; one run at a time. */
export const retryUploadUnuploaded = sharedRun(async (): Promise<UploadRetryResult> => {
  if (!(await arePhotosUploaded())) return { ok: 0, fail: 0 };
  // Of a photo that a backup has brought back the backend may hold the picture already.
  const waiting = await photosToSend(await withPhotosOfBackend(await getLocalPhotoRecordsOnly()));
  return uploadPhotoRecords(waiting.map(({ id }) => id));
});
