import { strToU8, unzipSync, zipSync } from 'fflate';
import { expect, it } from 'vitest';

import { documentFolder, listFolder, readBytes, writeBytes } from '@/platform/fileSystem';

import { readZip, writeZip, type ZipWriter } from '.';

const URI = `${documentFolder}a.zip`;
const LONG = strToU8(Array.from({ length: 200_000 }, (_, index) => index * 7919).join());

async function contentOf(archive: Uint8Array) {
  await writeBytes(URI, archive);
  return readZip(URI, async (entries) => {
    const content: Record<string, string> = {};
    for (const { name, read } of entries) {
      const pieces: Uint8Array[] = [];
      await read((bytes) => void pieces.push(bytes));
      content[name] = Buffer.concat(pieces).toString();
    }
    return content;
  });
}

/** Returns an archive of one entry, with a field of its central directory changed. */
function forged(level: 0 | 6, offset: number, value: number): Uint8Array {
  const archive = Buffer.from(zipSync({ 'a.txt': strToU8('a'.repeat(5000)) }, { level }));
  archive.writeUInt32LE(value, archive.lastIndexOf('PK\x01\x02') + offset);
  return archive;
}

it('exchanges archives with another ZIP library in both directions', async () => {
  await writeZip(URI, async (zip) => {
    await zip.add('photos/');
    await zip.add('照片.txt', async (put) => {
      await put(LONG.subarray(0, 9));
      await put(LONG.subarray(9));
    });
  });
  const written = await readBytes(URI);
  const expected = { 'photos/': '', '照片.txt': Buffer.from(LONG).toString() };
  expect(await contentOf(written)).toEqual(expected);
  expect(await contentOf(zipSync(unzipSync(written), { level: 6 }))).toEqual(expected);
});

it.each([
  ['nothing', new Uint8Array(), '不是有效的 ZIP'],
  ['a cut-off archive', zipSync({ a: LONG }).subarray(0, 5000), '不是有效的 ZIP'],
  ['a wrong checksum', forged(0, 16, 1), 'a.txt 已损坏'],
  ['an encrypted entry', forged(0, 8, 1), '加密'],
  ['an uncompressed entry larger than declared', forged(0, 24, 10), '超出'],
  ['a compressed entry larger than declared', forged(6, 24, 10), '超出'],
  ['a ZIP bomb', forged(6, 24, 2 ** 30), '体积异常'],
])('refuses a file containing %s', async (_, archive, message) => {
  await expect(contentOf(archive)).rejects.toThrow(message);
});

it.each([
  { bytes: 1000, entries: 9 },
  { bytes: 1e6, entries: 2 },
])('leaves no file behind when an archive would exceed the limit %o', async (limits) => {
  const work = async (zip: ZipWriter) => {
    for (const name of 'abc') await zip.add(name, new Uint8Array(400));
  };
  await expect(writeZip(URI, work, limits)).rejects.toThrow('上限');
  expect(await listFolder(documentFolder)).toEqual([]);
});
