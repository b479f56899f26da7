import { fileInfo, readBase64 } from '@/platform/fileSystem';
import { type Fields, readStoredList } from '@/records/base/fields';
import { isDataUri } from '@/records/files/persistentUri';

import { addressIn, PLACES } from './addresses';
import type { Member } from './backupData';

/** Finds out which pictures are on this phone, and keeps them when records of another phone are imported. */

export const isFile = (uri: unknown): uri is string => typeof uri === 'string' && uri.startsWith('file:');

/** Returns the size in bytes; null for a missing file or a web address. */
async function sizeOf(uri: string): Promise<number | null> {
  if (isDataUri(uri)) {
    const text = uri.slice(uri.indexOf(',') + 1);
    return (text.length * 3) / 4 - (/=*$/.exec(text)?.[0].length ?? 0);
  }
  if (!isFile(uri)) return null;
  const { exists, size } = await fileInfo(uri).catch(() => ({ exists: false, size: 0 }));
  return exists ? size : null;
}

/** Tells whether the file exists. Web addresses aren't checked and count as existing. */
export const isThere = async (uri: string): Promise<boolean> => !isFile(uri) || (await sizeOf(uri)) !== null;

const contentOf = (uri: string) => (isDataUri(uri) ? uri.slice(uri.indexOf(',') + 1) : readBase64(uri));

/** Tells whether both addresses have the same content here. */
export async function areSame(one: string, other: string): Promise<boolean> {
  if (one === other) return true;
  const size = await sizeOf(one);
  if (size === null || size !== (await sizeOf(other))) return false;
  return (await contentOf(one)) === (await contentOf(other));
}

/**
 * Returns the incoming list. A picture that is missing on this phone is replaced by the own one in its place.
 * Further own pictures are appended unless `replaces` is set.
 */
async function joined(
  given: readonly unknown[],
  own: readonly unknown[],
  replaces: boolean,
): Promise<readonly unknown[]> {
  const here: (string | null)[] = [];
  for (const entry of given) {
    const address = addressIn(entry);
    here.push(address !== null && (await isThere(address)) ? address : null);
  }
  const staying = new Map<number, unknown>();
  for (const [place, entry] of own.entries()) {
    const address = addressIn(entry);
    if (address === null || !(await isThere(address))) continue;
    let isGiven = false;
    for (const other of here) isGiven ||= other !== null && (await areSame(other, address));
    if (!isGiven) staying.set(place, entry);
  }
  const list = given.map((entry, place) => {
    if (here[place] !== null || addressIn(entry) === null || !staying.has(place)) return entry;
    const present = staying.get(place);
    staying.delete(place);
    return present;
  });
  return replaces ? list : [...list, ...staying.values()];
}

/** Returns an imported record with the pictures that its version here has, since JSON backups have no files. */
export async function withOwnPictures(
  member: Member,
  record: Fields,
  own: Fields,
  replaces: boolean,
): Promise<Fields> {
  const { single = [], lists = [] } = PLACES[member] ?? {};
  let next = record;
  for (const field of single) {
    const [given, present] = [addressIn(record[field]), addressIn(own[field])];
    if (present === null || given === present || !(await isThere(present))) continue;
    const isLost = given === null ? !replaces : !(await isThere(given));
    if (isLost) next = { ...next, [field]: present };
  }
  for (const field of lists) {
    const [given, present] = [record, own].map((one) => readStoredList(one[field]) ?? []);
    if (present!.length === 0 || JSON.stringify(given) === JSON.stringify(present)) continue;
    const list = await joined(given!, present!, replaces);
    const isText = typeof (record[field] ?? own[field]) === 'string';
    next = { ...next, [field]: isText ? JSON.stringify(list) : list };
  }
  return next;
}
