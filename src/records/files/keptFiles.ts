import { makeId } from '@/core/lib/ids';
import { decodeBase64 } from '@/platform/base64';
import {
  cacheFolder,
  copyFile,
  documentFolder,
  listFolder,
  removeFile,
  writeBytes,
} from '@/platform/fileSystem';
import { readCustomersText, readPendingCustomersText } from '@/records/customers';

import { type CompressedImage, compressImageResult } from './imageCompression';

/** Files that records refer to by their address. */
export const KEPT_FILES_FOLDER = `${documentFolder}customer_files/`;

/** An address that holds the picture itself. */
const CONTENT = /^data:(?:\w+\/)?(\w*)[^,]*;base64,/i;

const endingOf = (address: string) => /\.\w{1,5}$/.exec(address.split('?')[0] ?? '')?.[0] ?? '';

/**
 * The address to store for a picked file. What lies in the cache folder, or only in the page that shows it, would be
 * gone some day: it is copied first.
 */
export async function keptAddress(address: string): Promise<string> {
  if (!address.startsWith(cacheFolder) && !address.startsWith('blob:')) return address;
  const copy = `${KEPT_FILES_FOLDER}${makeId('file')}${endingOf(address)}`;
  await copyFile(address, copy);
  return copy;
}

/** Of several; what cannot be copied keeps the address that it has. */
export const keptAddresses = (addresses: readonly string[]): Promise<string[]> =>
  Promise.all(addresses.map((address) => keptAddress(address).catch(() => address)));

/** The same for pictures beside the queue, whose text is written often: one that its address holds becomes a file too. */
export const keptPictures = (addresses: readonly string[]): Promise<string[]> =>
  Promise.all(
    addresses.map(async (address) => {
      const content = CONTENT.exec(address);
      if (!content) return keptAddress(address).catch(() => address);
      const copy = `${KEPT_FILES_FOLDER}${makeId('file')}.${content[1] || 'jpg'}`;
      await writeBytes(copy, decodeBase64(address.slice(content[0].length)));
      return copy;
    }),
  );

/** The records that may refer to files of the phone, as they are stored: a file is needed when its name is in them. */
export const recordsWithFiles = (): Promise<(string | null)[]> =>
  Promise.all([readCustomersText(), readPendingCustomersText()]);

export async function removeKeptFiles(isGoing: (name: string) => boolean): Promise<void> {
  for (const name of await listFolder(KEPT_FILES_FOLDER))
    if (isGoing(name)) await removeFile(KEPT_FILES_FOLDER + name);
}

/**
 * For uploads: a `data:` address becomes a file, and a large picture a smaller one. What is made for that lasts as long as
 * the work.
 */
export async function withSmallFile<Result>(
  address: string,
  work: (file: CompressedImage) => Promise<Result>,
  mime?: string,
): Promise<Result> {
  const made: string[] = [];
  try {
    let file = address;
    const content = CONTENT.exec(address);
    if (content) {
      file = `${cacheFolder}${makeId('upload')}`;
      made.push(file);
      await writeBytes(file, decodeBase64(address.slice(content[0].length)));
    }
    const smaller = await compressImageResult(file, mime);
    if (smaller.changed) made.push(smaller.uri);
    return await work(smaller);
  } finally {
    for (const file of made) await removeFile(file).catch(() => undefined);
  }
}
