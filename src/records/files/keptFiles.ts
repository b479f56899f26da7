import { readPieces, withReader } from '@/core/exchange/chunked/files';
import { delay } from '@/core/lib/async';
import { joinBytes } from '@/core/lib/bytes';
import { makeId } from '@/core/lib/ids';
import { decodeBase64 } from '@/platform/base64';
import { cacheFolder, documentFolder, listFolder, removeFile, writeBytes } from '@/platform/fileSystem';
import { keyValue } from '@/platform/keyValue';
import { contentIn, KEPT_FILES_FOLDER, keptAddress, writeKeptPicture } from '@/records/base/pictureFiles';
import { readCustomersText, readPendingCustomersText, readVisitImagesIn } from '@/records/customers';
import { ID_ENTRIES } from '@/records/queue';

import { type CompressedImage, compressImageResult } from './imageCompression';

export { KEPT_FILES_FOLDER, keptAddress };
const FOLDER = KEPT_FILES_FOLDER.slice(documentFolder.length);
/** Pictures of photo records, which may also be a customer's. They go with their records. */
export const PHOTOS_FOLDER = `${documentFolder}photos/`;

/** Of several; what cannot be copied keeps the address that it has. */
export const keptAddresses = (addresses: readonly string[]): Promise<string[]> =>
  Promise.all(addresses.map((address) => keptAddress(address).catch(() => address)));

/** The same for pictures beside the queue, whose text is written often: one that its address holds becomes a file too. */
export const keptPictures = (addresses: readonly string[]): Promise<string[]> =>
  Promise.all(
    addresses.map(async (address) => {
      const picture = contentIn(address);
      return picture ? writeKeptPicture(picture) : keptAddress(address).catch(() => address);
    }),
  );

/** The records that may refer to files of the phone, as they are stored: a file is needed when its name is in them. */
export const recordsWithFiles = (): Promise<(string | null)[]> =>
  Promise.all([readCustomersText(), readPendingCustomersText()]);

const LONGEST_NAME = 100;

function keptFilesIn(text: string): string[] {
  const names: string[] = [];
  for (let at = text.indexOf(FOLDER); at >= 0; at = text.indexOf(FOLDER, at + 1)) {
    const begin = at + FOLDER.length;
    names.push(text.slice(begin, begin + LONGEST_NAME).split(/["\\?#]/, 1)[0]!);
  }
  return names;
}

const LONGEST = FOLDER.length + LONGEST_NAME;
const UNDERSCORE = FOLDER.indexOf('_');

/** A backup may hold the pictures of years: no text for the memory. In Base64 there is no underscore. */
async function keptFilesInFile(uri: string): Promise<string[]> {
  const names: string[] = [];
  let last = new Uint8Array();
  const look = (piece: Uint8Array) => {
    const bytes = joinBytes([last, piece]);
    const next = (from: number) => bytes.indexOf(FOLDER.charCodeAt(UNDERSCORE), from);
    for (let at = next(UNDERSCORE); at >= 0; at = next(at + 1)) {
      const begin = at - UNDERSCORE;
      if (bytes[begin] !== FOLDER.charCodeAt(0)) continue;
      names.push(...keptFilesIn(String.fromCharCode(...bytes.subarray(begin, begin + LONGEST))));
    }
    last = bytes.slice(-LONGEST);
  };
  await withReader(uri, (file) => readPieces(file, look));
  return names;
}

/** Takes every kept file that anything on the phone names out of those. */
async function withoutNamed(files: Set<string>): Promise<void> {
  const take = (text: string) => keptFilesIn(text).forEach((name) => files.delete(name));
  // The lists of ids also name pictures, but only those that were sent: nothing needs their files.
  const keys = (await keyValue.keysWith(FOLDER)).filter((key) => !ID_ENTRIES.includes(key));
  await keyValue.each(keys, take);
  if (files.size > 0) (await readVisitImagesIn(KEPT_FILES_FOLDER)).forEach(take);
  for (const folder of [documentFolder, `${documentFolder}backups/`]) {
    for (const name of files.size > 0 ? await listFolder(folder) : [])
      if (name.endsWith('.json'))
        for (const named of await keptFilesInFile(folder + name)) files.delete(named);
  }
}

/**
 * Removes the files that nothing on this phone names any more, no backup either. For the start alone: later an open form
 * may hold one that is stored nowhere yet. It reads much, and can begin with that when the first screens stand. Never
 * fails; while something cannot be read all files stay.
 */
export async function removeUnusedFiles(readsAfterMs = 0): Promise<void> {
  try {
    const unused = new Set(await listFolder(KEPT_FILES_FOLDER));
    await delay(readsAfterMs);
    // Pictures may still be on their way out of the list.
    await readCustomersText();
    // While all is read a record may hand a file on to another that was read before: a second look finds it there.
    for (const _ of ['first', 'second']) if (unused.size > 0) await withoutNamed(unused);
    for (const name of unused) await removeFile(KEPT_FILES_FOLDER + name);
  } catch (error) {
    console.warn('[keptFiles] 未使用的文件未能清理:', error);
  }
}

/**
 * For uploads: a `data:` address becomes a file, and a large picture a smaller one. Files made for that last as long as the
 * work.
 */
export async function withSmallFile<Result>(
  address: string,
  work: (file: CompressedImage) => Promise<Result>,
  mime?: string,
): Promise<Result> {
  const made: string[] = [];
  try {
    let file = address;
    const picture = contentIn(address);
    if (picture) {
      file = `${cacheFolder}${makeId('upload')}`;
      made.push(file);
      await writeBytes(file, decodeBase64(picture.content));
    }
    const smaller = await compressImageResult(file, mime);
    if (smaller.changed) made.push(smaller.uri);
    return await work(smaller);
  } finally {
    for (const file of made) await removeFile(file).catch(() => undefined);
  }
}
