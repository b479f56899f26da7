import { strToU8 } from 'fflate';

import { breather, inTurn } from '@/core/lib/async';
import { joinBytes } from '@/core/lib/bytes';
import { fileInfo, moveFile, openReader, openWriter, readBytes, removeFile } from '@/platform/fileSystem';
import type { FileReader } from '@/platform/fileSystem/types';

/** Reads and writes files in pieces, since they can be too large for memory. */

const CHUNK_BYTES = 65_536;

/** Takes the next piece of a file. */
export type Sink = (bytes: Uint8Array) => void | Promise<void>;

export const utf8Encode = (text: string): Uint8Array => strToU8(text);

export const readFileBytes = (uri: string): Promise<Uint8Array> => readBytes(uri);

/** Writes the pieces that `work` passes on, buffered into chunks. Deletes the file after a failure. */
export async function writePieces(uri: string, work: (put: Sink) => Promise<void>): Promise<void> {
  try {
    const writer = await openWriter(uri);
    const breathe = breather();
    let gathered: Uint8Array[] = [];
    let written = 0;
    let given = 0;
    const flush = async () => {
      if (given > written) await writer.write(written, joinBytes(gathered));
      gathered = [];
      written = given;
      await breathe();
    };
    try {
      await work((bytes) => {
        gathered.push(bytes);
        given += bytes.length;
        return given - written >= CHUNK_BYTES ? flush() : undefined;
      });
      await flush();
    } catch (error) {
      // The caller gets this error, not one from closing the file.
      await writer.close().catch(() => undefined);
      throw error;
    }
    await writer.close();
  } catch (error) {
    await removeFile(uri).catch(() => undefined);
    throw error;
  }
}

/** Works like `writePieces`, but an existing file is replaced only once the new one is complete. */
export const writeAtomically = (uri: string, work: (put: Sink) => Promise<void>): Promise<void> =>
  inTurn(uri, async () => {
    const partial = `${uri}.part`;
    const { exists } = await fileInfo(uri);
    await writePieces(partial, work);
    try {
      await moveFile(partial, uri);
    } catch (error) {
      for (const left of exists ? [partial] : [partial, uri]) await removeFile(left).catch(() => undefined);
      throw error;
    }
  });

export const writeBytesChunked = (uri: string, bytes: Uint8Array): Promise<void> =>
  writeAtomically(uri, async (put) => {
    for (let at = 0; at < bytes.length; at += CHUNK_BYTES) await put(bytes.subarray(at, at + CHUNK_BYTES));
  });

export async function withReader<Result>(
  uri: string,
  work: (file: FileReader) => Promise<Result>,
): Promise<Result> {
  const file = await openReader(uri);
  try {
    return await work(file);
  } finally {
    await file.close();
  }
}

/** Larger than the written chunks, because each read is a slow call to the system. */
const READ_BYTES = 8 * CHUNK_BYTES;

/** Passes a file, or a range of it, to `put` piece by piece. */
export async function readPieces(file: FileReader, put: Sink, start = 0, end = file.size): Promise<void> {
  const breathe = breather();
  for (let at = start; at < end;) {
    const bytes = await file.read(at, Math.min(READ_BYTES, end - at));
    if (bytes.length === 0) throw new Error('文件不完整');
    at += bytes.length;
    await put(bytes);
    await breathe();
  }
}
