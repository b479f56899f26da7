import { Inflate } from 'fflate';

import type { FileReader } from '@/platform/fileSystem/types';

import { readPieces, type Sink, withReader } from '../chunked/files';
import { crc32 } from './crc32';

export interface ZipEntry {
  /** Name as stored in the archive. Must not be used as a path. */
  name: string;
  size: number;
  /** Passes the content to `put` piece by piece. Damage may be detected only after the last piece. */
  read(put: Sink): Promise<void>;
}

/** An entry as the central directory describes it. */
interface Listed {
  name: string;
  isEncrypted: boolean;
  method: number;
  checksum: number;
  packedSize: number;
  size: number;
  headerAt: number;
}

const END = { signature: 0x06054b50, bytes: 22, longestComment: 0xffff };
const LISTED = { signature: 0x02014b50, bytes: 46 };
const HEADER = { signature: 0x04034b50, bytes: 30 };
const STORED = 0;
const DEFLATED = 8;

/** An archive that unpacks to more than both limits is rejected as a ZIP bomb. */
const HARMLESS_BYTES = 100 * 2 ** 20;
const HARMLESS_GROWTH = 100;
/** Packed bytes that are unpacked at a time, to some 8 MB at most. */
const INFLATED_AT_ONCE = 8192;

const noArchive = () => new Error('文件不是有效的 ZIP，或已损坏');
const damaged = ({ name }: Listed) => new Error(`ZIP 中的 ${name} 已损坏`);

class OutgrownError extends Error {
  constructor({ name }: Listed) {
    super(`ZIP 中的 ${name} 超出其声明的大小`);
  }
}

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

async function findDirectory(file: FileReader) {
  const from = Math.max(0, file.size - END.bytes - END.longestComment);
  if (file.size < END.bytes) throw noArchive();
  const tail = viewOf(await file.read(from, file.size - from));
  for (let at = tail.byteLength - END.bytes; at >= 0; at--) {
    if (tail.getUint32(at, true) !== END.signature) continue;
    const count = tail.getUint16(at + 10, true);
    const length = tail.getUint32(at + 12, true);
    const start = tail.getUint32(at + 16, true);
    if (start + length <= from + at) return { count, length, start };
  }
  throw noArchive();
}

async function readDirectory(file: FileReader): Promise<Listed[]> {
  const { count, length, start } = await findDirectory(file);
  const bytes = count > 0 ? await file.read(start, length) : new Uint8Array();
  const view = viewOf(bytes);
  const decoder = new TextDecoder();
  const entries: Listed[] = [];
  for (let at = 0; entries.length < count;) {
    if (at + LISTED.bytes > bytes.length || view.getUint32(at, true) !== LISTED.signature) throw noArchive();
    const short = (offset: number) => view.getUint16(at + offset, true);
    const long = (offset: number) => view.getUint32(at + offset, true);
    const nameEnd = at + LISTED.bytes + short(28);
    entries.push({
      name: decoder.decode(bytes.subarray(at + LISTED.bytes, nameEnd)),
      isEncrypted: (short(8) & 1) === 1,
      method: short(10),
      checksum: long(16),
      packedSize: long(20),
      size: long(24),
      headerAt: long(42),
    });
    at = nameEnd + short(30) + short(32);
  }
  return entries;
}

function inflating(put: Sink): Sink {
  const made: Uint8Array[] = [];
  const inflate = new Inflate((bytes) => made.push(bytes));
  return async (packed) => {
    for (let at = 0; at < packed.length; at += INFLATED_AT_ONCE) {
      inflate.push(packed.subarray(at, at + INFLATED_AT_ONCE));
      for (const bytes of made.splice(0)) await put(bytes);
    }
  };
}

async function readEntry(file: FileReader, entry: Listed, put: Sink): Promise<void> {
  const { method, headerAt, packedSize } = entry;
  if (method !== STORED && method !== DEFLATED) throw new Error(`ZIP 中的 ${entry.name} 压缩方式不受支持`);
  if (headerAt + HEADER.bytes > file.size) throw damaged(entry);
  const header = viewOf(await file.read(headerAt, HEADER.bytes));
  const start = headerAt + HEADER.bytes + header.getUint16(26, true) + header.getUint16(28, true);
  if (header.getUint32(0, true) !== HEADER.signature || start + packedSize > file.size) throw damaged(entry);

  let size = 0;
  let checksum = 0;
  const take: Sink = (bytes) => {
    size += bytes.length;
    if (size > entry.size) throw new OutgrownError(entry);
    checksum = crc32(bytes, checksum);
    return put(bytes);
  };
  await readPieces(file, method === STORED ? take : inflating(take), start, start + packedSize);
  if (size !== entry.size || checksum !== entry.checksum) throw damaged(entry);
}

async function refuseHostile(file: FileReader, entries: readonly Listed[]): Promise<void> {
  if (entries.some(({ isEncrypted }) => isEncrypted)) throw new Error('不支持加密的 ZIP 文件');
  const total = entries.reduce((sum, { size }) => sum + size, 0);
  if (total > HARMLESS_BYTES && total > HARMLESS_GROWTH * file.size) throw new Error('ZIP 解压后的体积异常');
  for (const entry of entries) {
    if (entry.method === STORED && entry.packedSize > entry.size) throw new OutgrownError(entry);
    if (entry.method !== DEFLATED) continue;
    // The real size is known only after unpacking. Other damage is reported when the entry is read.
    await readEntry(file, entry, () => undefined).catch((error: unknown) => {
      if (error instanceof OutgrownError) throw error;
    });
  }
}

/**
 * Opens an archive and passes its entries, including folders, to `work`. Throws before that if the file isn't a
 * ZIP archive, is encrypted or states false sizes.
 */
export const readZip = <Result>(
  uri: string,
  work: (entries: ZipEntry[]) => Promise<Result>,
): Promise<Result> =>
  withReader(uri, async (file) => {
    const entries = await readDirectory(file);
    await refuseHostile(file, entries);
    return work(
      entries.map((entry) => ({
        name: entry.name,
        size: entry.size,
        read: (put) => readEntry(file, entry, put),
      })),
    );
  });
