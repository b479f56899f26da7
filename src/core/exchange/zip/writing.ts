import { Zip, ZipPassThrough } from 'fflate';

import { type Sink, writeAtomically } from '../chunked/files';

export interface ZipWriter {
  /** Adds an uncompressed entry: bytes, or a function that writes them. A name ending in "/" is a folder. */
  add(name: string, content?: Uint8Array | ((put: Sink) => Promise<void>)): Promise<void>;
}

/** Limits of the ZIP format. */
const LIMITS = { bytes: 0xffffffff, entries: 0xffff };

/** Writes an archive with the entries that `work` adds. If it fails, an earlier file of this name remains. */
export const writeZip = (
  uri: string,
  work: (zip: ZipWriter) => Promise<void>,
  limits = LIMITS,
): Promise<void> =>
  writeAtomically(uri, async (put) => {
    const made: Uint8Array[] = [];
    let bytes = 0;
    let entries = 0;
    const zip = new Zip((error, piece) => {
      if (error) throw error;
      made.push(piece);
    });
    const passOn = async () => {
      for (const piece of made.splice(0)) {
        bytes += piece.length;
        if (bytes >= limits.bytes) throw new Error('备份超过 ZIP 文件 4 GB 的上限');
        await put(piece);
      }
    };

    await work({
      async add(name, content = new Uint8Array()) {
        if (++entries > limits.entries) throw new Error('备份超过 ZIP 文件 65535 个文件的上限');
        const entry = new ZipPassThrough(name);
        zip.add(entry);
        const push = (piece: Uint8Array, isLast = false) => {
          entry.push(piece, isLast);
          return passOn();
        };
        await (typeof content === 'function' ? content(push) : push(content));
        await push(new Uint8Array(), true);
      },
    });
    zip.end();
    await passOn();
  });
