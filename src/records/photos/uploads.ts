import { inTurn, sharedRun } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { getAppMode } from '@/core/session/connectionMode';
import { uploadImage } from '@/records/files/photoParts';

import { arePhotosUploaded } from './modes';
import { detailsOf, postPhoto, withPhotosOfBackend } from './onBackend';
import { findOnPhone, getLocalPhotoRecordsOnly, patchOnPhone } from './onPhone';
import { isLocalUri, type PhotoRecord } from './record';
import { isOwnPhoto, whoseTest } from './whose';

type Outcome = Pick<PhotoRecord, 'remoteUri' | 'uploaded' | 'uploadError'>;

async function send(uri: string): Promise<Outcome> {
  try {
    return { remoteUri: await uploadImage(uri), uploaded: true, uploadError: undefined };
  } catch (error) {
    console.warn('[photoStorage] 照片上传失败:', error);
    return { uploaded: false, uploadError: messageOf(error) };
  }
}

const underWay = new Map<string, Promise<Outcome>>();

/** Sends a record's picture and notes on the record what came of it; who asks meanwhile waits for the same upload. */
function uploadPicture({ id, photoUri }: PhotoRecord): Promise<Outcome> {
  const upload = async () => {
    // Another upload may have ended since the record was read.
    const present = await findOnPhone(id);
    if (present?.uploaded) return present;
    const outcome = await send(photoUri);
    await patchOnPhone(id, outcome);
    return outcome;
  };
  const run = underWay.get(id) ?? upload().finally(() => underWay.delete(id));
  underWay.set(id, run);
  return run;
}

/** What is told to the backend of one photo goes one after the other. */
export const inPhotoTurn = <Result>(id: string, work: () => Promise<Result>): Promise<Result> =>
  inTurn(`photo ${id}`, work);

/** Tells the backend of a photo, and notes on the record that it knows the picture. */
async function reportPhoto(record: PhotoRecord): Promise<void> {
  const details = detailsOf(record);
  await postPhoto(record.id, details);
  if (details.fileUrl) await patchOnPhone(record.id, { metaSynced: true });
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
  /** Somebody else may have signed in since it was taken. */
  const findOwn = async () => {
    const record = await findOnPhone(id);
    return record && (await isOwnPhoto(record)) ? record : null;
  };
  try {
    if ((await getAppMode()) !== 'network') return;
    const isSent = await arePhotosUploaded();
    const taken = await findOwn();
    if (isSent && taken && isLocalUri(taken.photoUri)) await uploadPicture(taken);
    await inPhotoTurn(id, async () => {
      const present = await findOwn();
      if (present) await reportPhoto(present);
    });
  } catch (error) {
    console.warn('[photoStorage] 照片信息同步失败:', error);
  }
  announce();
}

async function ownOf(records: readonly PhotoRecord[]): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  return records.filter((record) => whose(record) === 'own');
}

/** Pictures that are on the backend while it does not know whose they are. */
async function reportPictures(): Promise<void> {
  const own = await getLocalPhotoRecordsOnly();
  const waiting = await ownOf(
    own.filter(({ uploaded, remoteUri, metaSynced }) => uploaded && remoteUri && !metaSynced),
  );
  if (waiting.length === 0 || (await getAppMode()) !== 'network') return;
  const known = new Map((await withPhotosOfBackend(waiting)).map((record) => [record.id, record]));
  for (const before of waiting) {
    await inPhotoTurn(before.id, async () => {
      const present = await findOnPhone(before.id);
      // Somebody else may have signed in since the backend was asked.
      if (!present || !(await isOwnPhoto(present))) return;
      // It may have been bound to a customer on another phone, or here since the backend was asked.
      const isBoundAnew = present.boundCustomerId !== before.boundCustomerId;
      const { boundCustomerId, boundCustomerName } = isBoundAnew ? present : known.get(before.id)!;
      await reportPhoto({ ...present, boundCustomerId, boundCustomerName });
    }).catch((error: unknown) => console.warn('[photoStorage] 照片信息同步失败:', error));
  }
}

export interface UploadRetryResult {
  ok: number;
  fail: number;
}

/** Asked anew for each picture: the account may change during a long run. */
const canBeSent = async (record: PhotoRecord): Promise<boolean> =>
  isLocalUri(record.photoUri) && (await isOwnPhoto(record));

/**
 * Sends the pictures of these records, as far as they still wait. A picture that is not on this phone, or that is
 * another account's, counts as failed. Fails only when the phone's list can't be written.
 */
export async function uploadPhotoRecords(ids: readonly string[]): Promise<UploadRetryResult> {
  const known = new Set((await getLocalPhotoRecordsOnly()).map(({ id }) => id));
  const held = ids.filter((id) => known.has(id));
  const result: UploadRetryResult = { ok: 0, fail: ids.length - held.length };
  for (const id of held) {
    const record = await findOnPhone(id);
    if (!record || record.uploaded) continue;
    const isSent = (await canBeSent(record)) && (await uploadPicture(record)).uploaded;
    result[isSent ? 'ok' : 'fail']++;
  }
  await reportPictures();
  announce();
  return result;
}

export async function countPhotosToUpload(): Promise<number> {
  return (await arePhotosUploaded()) ? (await photosToSend(await getLocalPhotoRecordsOnly())).length : 0;
}

/** The user's own photos whose picture is still only on this phone. */
export async function photosToSend(records: readonly PhotoRecord[]): Promise<PhotoRecord[]> {
  const here = new Set((await getLocalPhotoRecordsOnly()).map(({ id }) => id));
  return (await ownOf(records)).filter(
    ({ id, uploaded, photoUri }) => !uploaded && isLocalUri(photoUri) && here.has(id),
  );
}

/** Sends every picture of the signed-in account that is still only on the phone; one run at a time. */
export const retryUploadUnuploaded = sharedRun(async (): Promise<UploadRetryResult> => {
  if (!(await arePhotosUploaded())) return { ok: 0, fail: 0 };
  const waiting = await photosToSend(await withPhotosOfBackend(await getLocalPhotoRecordsOnly()));
  return uploadPhotoRecords(waiting.map(({ id }) => id));
});
