import { Readable } from 'node:stream';

import { unzipSync, Zip, ZipPassThrough } from 'fflate';

import { badInput, Refusal } from '../http/refusal';

const MB = 1024 * 1024;
const FILE_LIMIT = 20 * MB;
/** Maximum total size of the unpacked files, since even a small archive can unpack to any size. */
const TOTAL_LIMIT = 400 * MB;

export interface ZipEntry {
  name: string;
  bytes: Uint8Array;
}

/** Unpacks the wanted files of an archive. Too large ones are left out. */
export function readZip(archive: Uint8Array, isWanted: (name: string) => boolean): ZipEntry[] {
  let total = 0;
  try {
    const files = unzipSync(archive, {
      filter: ({ name, originalSize }) => {
        if (name.endsWith('/') || originalSize > FILE_LIMIT || !isWanted(name)) return false;
        total += originalSize;
        if (total > TOTAL_LIMIT) throw new Refusal(413, '压缩包解压后过大');
        return true;
      },
    });
    return Object.entries(files).map(([name, bytes]) => ({ name, bytes }));
  } catch (error) {
    throw error instanceof Refusal ? error : badInput('压缩包无法读取');
  }
}

/**
 * Returns an archive as a stream, with one file at a time in memory. Nothing is compressed, as photos already
 * are.
 */
export function writeZip(entries: Iterable<ZipEntry>): Readable {
  function* archive() {
    const ready: Uint8Array[] = [];
    const zip = new Zip((error, chunk) => {
      if (error) throw error;
      ready.push(chunk);
    });
    for (const { name, bytes } of entries) {
      const file = new ZipPassThrough(name);
      zip.add(file);
      file.push(bytes, true);
      yield* ready.splice(0);
    }
    zip.end();
    yield* ready;
  }
  return Readable.from(archive());
}
