import { getServerUploadSwitches } from '@/core/backend/serverSettings';
import { mapInPool } from '@/core/lib/async';
import { cacheFolder, copyFile, documentFolder, fileInfo, removeFile } from '@/platform/fileSystem';
import { pathOf } from '@/platform/shared/fileAddress';
import { readVisitImagesIn } from '@/records/customers';
import { PHOTOS_FOLDER as FOLDER, recordsWithFiles, withSmallFile } from '@/records/files/keptFiles';

import { readOnPhone } from './onPhone';
import { isLocalUri, type PhotoRecord } from './record';

/** Folder for files restored from a backup. */
export const RESTORED_FOLDER = `${documentFolder}crm_photos/`;
/** The app may only delete pictures in these folders. */
export const PICTURE_FOLDERS = [FOLDER, RESTORED_FOLDER, cacheFolder];

/** Ids may come from a backup and must not lead to another folder. */
const fileOf = (id: string): string => `${FOLDER}photo_${id.replace(/[^\w-]/g, '_')}.jpg`;

/** Returns the first id, with attempts counted from 0, that has no picture yet. */
export async function unusedPhotoId(idAt: (attempt: number) => string): Promise<string> {
  let attempt = 0;
  while ((await fileInfo(fileOf(idAt(attempt)))).exists) attempt++;
  return idAt(attempt);
}

/**
 * Stores a smaller copy of a picture. Throws when it can't be copied, since the original in the cache will soon
 * be deleted.
 */
export async function savePhotoFile(uri: string, id: string): Promise<string> {
  const copy = fileOf(id);
  await withSmallFile(uri, (smaller) => copyFile(smaller.uri, copy));
  return copy;
}

/** Stores the watermarked picture unchanged. Throws when it can't be copied. */
export async function saveMarkedPhotoFile(uri: string, id: string): Promise<string> {
  const copy = fileOf(`${id}_wm`);
  await copyFile(uri, copy);
  return copy;
}

/**
 * Returns whether the app may delete this file. Records may come from a backup, so ".." must not lead out of
 * a folder.
 */
function isInOwnFolder(uri: string): boolean {
  const names = uri.startsWith('file:///') ? pathOf(uri) : [];
  if (names.includes('..') || names.includes('.')) return false;
  return PICTURE_FOLDERS.some((folder) => {
    const path = pathOf(folder);
    return names.length > path.length && path.every((name, index) => name === names[index]);
  });
}

/** Deletes the file of a photo, but no file that doesn't belong to the app. Never fails. */
export async function deletePhotoFile(uri: string): Promise<void> {
  try {
    if (isInOwnFolder(uri)) await removeFile(uri);
  } catch (error) {
    console.warn('[photoStorage] 照片文件删除失败:', error);
  }
}

const ADDRESSES = /(?:file:|https?:|\/uploads\/)[^"\\]*/g;
const DELETED_AT_ONCE = 16;

const nameIn = (address: string): string => address.slice(address.lastIndexOf('/') + 1).split('?')[0]!;

/** Returns what else may use a restored file: other photo records, and the pictures of visits. */
async function otherUsersOfRestored(going: readonly PhotoRecord[]): Promise<string[]> {
  if (!going.some(({ photoUri }) => photoUri.startsWith(RESTORED_FOLDER))) return [];
  const ids = new Set(going.map(({ id }) => id));
  const staying = (await readOnPhone()).filter(({ id }) => !ids.has(id));
  return [JSON.stringify(staying), ...(await readVisitImagesIn(RESTORED_FOLDER))];
}

/**
 * Returns the names of all files still in use, collected in a single pass, since the stored list of customers
 * is several megabytes long.
 */
async function namesStillUsed(going: readonly PhotoRecord[]): Promise<Set<string>> {
  const texts = [...(await recordsWithFiles()), ...(await otherUsersOfRestored(going))];
  return new Set(texts.flatMap((text) => text?.match(ADDRESSES) ?? []).map(nameIn));
}

/** Deletes the pictures of deleted records, except those that something else still shows or has to upload. */
export async function deletePicturesOf(records: readonly PhotoRecord[]): Promise<void> {
  const local = records.filter(({ photoUri }) => isLocalUri(photoUri));
  if (local.length === 0) return;
  try {
    const { enabled, sitePhoto } = await getServerUploadSwitches();
    // If the backend doesn't accept site photos, customers refer to these files, so they are kept.
    if (!enabled || !sitePhoto) return;
    const used = await namesStillUsed(local);
    const isPhotoFileSharedWithCustomer = ({ photoUri, remoteUri }: PhotoRecord) =>
      [photoUri, remoteUri].some((address) => address && used.has(nameIn(address)));
    const unused = local.filter((record) => !isPhotoFileSharedWithCustomer(record));
    await mapInPool(unused, DELETED_AT_ONCE, ({ photoUri }) => deletePhotoFile(photoUri));
  } catch (error) {
    console.warn('[photoStorage] 客户资料无法读取，照片文件保留:', error);
  }
}
