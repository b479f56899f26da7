import { readPieces, withReader } from '@/core/exchange/chunked/files';
import { delay } from '@/core/lib/async';
import { joinBytes } from '@/core/lib/bytes';
import { makeId } from '@/core/lib/ids';
import { decodeBase64 } from '@/platform/base64';
import { cacheFolder, documentFolder, listFolder, removeFile, writeBytes } from '@/platform/fileSystem';
import { keyValue } from '@/platform/keyValue';
import { KEPT_FILES_FOLDER, keptAddress, parseDataUrl, writeKeptPicture } from '@/records/base/pictureFiles';
import { readCustomersText, readPendingCustomersText, readVisitImagesIn } from '@/records/customers';
import { ID_ENTRIES } from '@/records/queue';

import { type CompressedImage, compressImageResult } from './imageCompression';

export { KEPT_FILES_FOLDER, keptAddress };
const FOLDER = KEPT_FILES_FOLDER.slice(documentFolder.length);
/**
 * Folder for the pictures of photo records, which customers' records may use as well. They are deleted with the
 * photo records.
 */
export const PHOTOS_FOLDER = `${documentFolder}photos/`;

/** Applies `keptAddress` to several addresses. A file that can't be copied keeps its address. */
export const keptAddresses = (addresses: readonly string[]): Promise<string[]> =>
  Promise.all(addresses.map((address) => keptAddress(address).catch(() => address)));

/**
 * Works like `keptAddresses`, for pictures in the queue. A data URL also becomes a file, because the queue's
 * text is written often.
 */
export const keptPictures = (addresses: readonly string[]): Promise<string[]> =>
  Promise.all(
    addresses.map(async (address) => {
      const picture = parseDataUrl(address);
      return picture ? writeKeptPicture(picture) : keptAddress(address).catch(() => address);
    }),
  );

/**
 * Returns the records that may refer to files on the phone, as stored. A file is needed if its name is in them.
 */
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

/**
 * Searches a backup for kept files, piece by piece: with the pictures of years, it may not fit into memory. The
 * search looks for the underscore in the folder's name, as Base64 has none.
 */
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

/** Removes all files from the set that something on the phone still refers to. */
async function withoutNamed(files: Set<string>): Promise<void> {
  const take = (text: string) => keptFilesIn(text).forEach((name) => files.delete(name));
  // The lists of ids also name pictures, but only uploaded ones, whose files aren't needed any more.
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
 * Deletes kept files that nothing on this phone refers to any more, not even a backup. Only call this at the
 * start of the app: later, an open form may have a file that isn't stored anywhere yet. It reads a lot, which
 * `readsAfterMs` delays until the first screens are shown. Never fails; if something can't be read, all files
 * stay.
 */
export async function removeUnusedFiles(readsAfterMs = 0): Promise<void> {
  try {
    const unused = new Set(await listFolder(KEPT_FILES_FOLDER));
    await delay(readsAfterMs);
    // Waits until the pictures have been moved out of the customer list.
    await readCustomersText();
    // During the search, a file may pass from one record to another that was searched before. The second search
    // finds it there.
    for (const _ of ['first', 'second']) if (unused.size > 0) await withoutNamed(unused);
    for (const name of unused) await removeFile(KEPT_FILES_FOLDER + name);
  } catch (error) {
    console.warn('[keptFiles] 未使用的文件未能清理:', error);
  }
}

/**
 * Prepares a picture for an upload: a data URL becomes a file, and a large picture a smaller one. Files created
 * for this are deleted afterwards.
 */
export async function withSmallFile<Result>(
  address: string,
  work: (file: CompressedImage) => Promise<Result>,
  mime?: string,
): Promise<Result> {
  const created: string[] = [];
  try {
    let file = address;
    const picture = parseDataUrl(address);
    if (picture) {
      file = `${cacheFolder}${makeId('upload')}`;
      created.push(file);
      await writeBytes(file, decodeBase64(picture.content));
    }
    const smaller = await compressImageResult(file, mime);
    if (smaller.changed) created.push(smaller.uri);
    return await work(smaller);
  } finally {
    for (const file of created) await removeFile(file).catch(() => undefined);
  }
}
