import { withReader, writePieces } from '@/core/exchange/chunked/files';
import { parseJsonFrom } from '@/core/exchange/chunked/json';
import type { ZipEntry } from '@/core/exchange/zip';
import { inTurn } from '@/core/lib/async';
import { listFolder, makeFolder } from '@/platform/fileSystem';
import { RESTORED_FOLDER } from '@/records/photos';

import { lastPartOf } from '../fileNames';
import { numberedName, safeName } from './names';

export const entryNamed = (entries: readonly ZipEntry[], name: string): ZipEntry | undefined =>
  entries.find((entry) => entry.name === name);

export const jsonOf = (entry: ZipEntry, as?: (element: unknown) => unknown): Promise<unknown> =>
  parseJsonFrom(entry.read, as);

export const filesUnder = (entries: readonly ZipEntry[], ...folders: string[]): ZipEntry[] =>
  entries.filter(({ name }) => !name.endsWith('/') && folders.some((folder) => name.startsWith(folder)));

function areEqual(one: Uint8Array, other: Uint8Array): boolean {
  for (let at = 0; at < one.length; at++) if (one[at] !== other[at]) return false;
  return true;
}

async function compare(
  entry: ZipEntry,
  other: { size: number; read(at: number, length: number): Promise<Uint8Array> },
): Promise<boolean> {
  if (other.size !== entry.size) return false;
  let isSame = true;
  let at = 0;
  await entry.read(async (bytes) => {
    isSame &&= areEqual(bytes, await other.read(at, bytes.length));
    at += bytes.length;
  });
  return isSame;
}

export const hasSameBytes = (uri: string, entry: ZipEntry): Promise<boolean> =>
  withReader(uri, (file) => compare(entry, file));

export const isContent = (bytes: Uint8Array, entry: ZipEntry): Promise<boolean> =>
  compare(entry, { size: bytes.length, read: async (at, length) => bytes.subarray(at, at + length) });

/**
 * Writes a file of the archive and returns its address. Never replaces another one: an identical file of the
 * same name is reused, otherwise an unused name is taken.
 */
async function restoreFile(entry: ZipEntry, present: Set<string>): Promise<string> {
  const wanted = safeName(lastPartOf(entry.name));
  for (let attempt = 1; ; attempt++) {
    const name = numberedName(wanted, attempt);
    const uri = RESTORED_FOLDER + name;
    if (!present.has(name)) {
      await writePieces(uri, entry.read);
      present.add(name);
      return uri;
    }
    if (await hasSameBytes(uri, entry)) return uri;
  }
}

interface RestoredFiles {
  /** Addresses on this phone by the name in the archive, in the order of the archive. */
  addresses: Map<string, string>;
  /** Files that were damaged or couldn't be written. */
  skipped: number;
}

/**
 * Restores files to this phone. `find` returns the address of a file that is already there, `tag` names the
 * caller in the log. Throws only if the folder can't be created.
 */
export const restoreFiles = (
  entries: readonly ZipEntry[],
  tag: string,
  find: (entry: ZipEntry) => Promise<string | undefined> = async () => undefined,
): Promise<RestoredFiles> =>
  inTurn(RESTORED_FOLDER, async () => {
    await makeFolder(RESTORED_FOLDER);
    const present = new Set(await listFolder(RESTORED_FOLDER));
    const restored: RestoredFiles = { addresses: new Map(), skipped: 0 };
    for (const entry of entries) {
      try {
        if (!restored.addresses.has(entry.name)) {
          restored.addresses.set(entry.name, (await find(entry)) ?? (await restoreFile(entry, present)));
        }
      } catch (error) {
        console.warn(tag, entry.name, error);
        restored.skipped++;
      }
    }
    return restored;
  });
