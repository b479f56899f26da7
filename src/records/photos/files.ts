import { getServerUploadSwitches } from '@/core/backend/serverSettings';
import { mapInPool } from '@/core/lib/async';
import { cacheFolder, copyFile, documentFolder, fileInfo, removeFile } from '@/platform/fileSystem';
import { pathOf } from '@/platform/shared/fileAddress';
import { readVisitImagesIn } from '@/records/customers';
import { PHOTOS_FOLDER as FOLDER, recordsWithFiles, withSmallFile } from '@/records/files/keptFiles';

import { readOnPhone } from './onPhone';
import { isLocalUri, type PhotoRecord } from './record';

/** Where the files of a backup come to lie. */
export const RESTORED_FOLDER = `${documentFolder}crm_photos/`;
/** Only pictures in these folders are the app's to delete. */
export const PICTURE_FOLDERS = [FOLDER, RESTORED_FOLDER, cacheFolder];

/** Ids come from backups too: none may lead into another folder. */
const fileOf = (id: string): string => `${FOLDER}photo_${id.replace(/[^\w-]/g, '_')}.jpg`;

/** The first of the ids, counted from 0, under which no picture is kept. */
export async function unusedPhotoId(idAt: (attempt: number) => string): Promise<string> {
  let attempt = 0;
  while ((await fileInfo(fileOf(idAt(attempt)))).exists) attempt++;
  return idAt(attempt);
}

/** Keeps a smaller copy of a picture; fails when it could not be copied: what lies in the cache is soon gone. */
export async function savePhotoFile(uri: string, id: string): Promise<string> {
  const copy = fileOf(id);
  await withSmallFile(uri, (smaller) => copyFile(smaller.uri, copy));
  return copy;
}

/** Keeps the picture with its watermark as it is; fails when it could not be copied. */
export async function saveMarkedPhotoFile(uri: string, id: string): Promise<string> {
  const copy = fileOf(`${id}_wm`);
  await copyFile(uri, copy);
  return copy;
}

/** Records come from backups too: ".." must not lead out of a folder. */
function isInOwnFolder(uri: string): boolean {
  const names = uri.startsWith('file:///') ? pathOf(uri) : [];
  if (names.includes('..') || names.includes('.')) return false;
  return PICTURE_FOLDERS.some((folder) => {
    const path = pathOf(folder);
    return names.length > path.length && path.every((name, index) => name === names[index]);
  });
}

/** Never fails; what isn't the app's own stays. */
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

/** A restored file may be a visit's picture too, or that of several records. */
async function otherUsersOfRestored(going: readonly PhotoRecord[]): Promise<string[]> {
  if (!going.some(({ photoUri }) => photoUri.startsWith(RESTORED_FOLDER))) return [];
  const ids = new Set(going.map(({ id }) => id));
  const staying = (await readOnPhone()).filter(({ id }) => !ids.has(id));
  return [JSON.stringify(staying), ...(await readVisitImagesIn(RESTORED_FOLDER))];
}

/** Of all files that others refer to, found in one pass: the stored list of customers is megabytes long. */
async function namesStillUsed(going: readonly PhotoRecord[]): Promise<Set<string>> {
  const texts = [...(await recordsWithFiles()), ...(await otherUsersOfRestored(going))];
  return new Set(texts.flatMap((text) => text?.match(ADDRESSES) ?? []).map(nameIn));
}

/** Deletes the pictures of deleted records, but for those that something else shows or still has to send. */
export async function deletePicturesOf(records: readonly PhotoRecord[]): Promise<void> {
  const local = records.filter(({ photoUri }) => isLocalUri(photoUri));
  if (local.length === 0) return;
  try {
    const { enabled, sitePhoto } = await getServerUploadSwitches();
    // Customers of a backend that takes no site photos name files of this phone.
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
