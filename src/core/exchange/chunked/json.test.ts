import { expect, it } from 'vitest';

import {
  documentFolder,
  fileFaults,
  listFolder,
  readText,
  writeText,
} from '@/platform/fileSystem/index.node';

import { joinBytes } from '../../lib/bytes';
import { parseJsonFrom, writeJsonChunked, writeJsonTo } from './json';

const VALUE = {
  empty: [],
  list: [{ text: 'a "b" \\', inner: [[], { '}': ']' }] }, '\\\\"', 7, null, [1], '😀电'],
  'a:b,': { list: [1] },
  last: false,
};

const inPieces = (text: string, size: number) =>
  parseJsonFrom(async (put) => {
    const bytes = new TextEncoder().encode(text);
    for (let at = 0; at < bytes.length; at += size) await put(bytes.subarray(at, at + size));
  });

it.each([0, 2])('writes the same text as JSON.stringify with an indent of %i', async (indent) => {
  for (const value of [VALUE, {}]) {
    const pieces: Uint8Array[] = [];
    await writeJsonTo((bytes) => void pieces.push(bytes), value, { isIndented: indent > 0 });
    expect(new TextDecoder().decode(joinBytes(pieces))).toBe(JSON.stringify(value, null, indent));
  }
});

it('reads the same values as JSON.parse, wherever the chunks end', async () => {
  for (const value of [VALUE, {}, [{ a: [1] }], 'text', 5, null]) {
    for (const size of [1, 2, 3, 7, 1000]) {
      expect(await inPieces(`\uFEFF ${JSON.stringify(value, null, size % 3)}\n`, size)).toEqual(value);
    }
  }
});

it('rejects the same invalid texts as JSON.parse', async () => {
  const whole = JSON.stringify(VALUE).replace('😀', '');
  const cutOff = [...whole].map((_, length) => whole.slice(0, length));
  const wrong =
    '{"a":[1,]} {"a":[,1]} {"a":1,} {"a"} {1:2} {"a":[1}} {"a":[]1} {"a":[][]} {}{} {},{} {"a":1:2} {[]:1} PK{';
  for (const text of [...cutOff, ...wrong.split(' ')]) {
    await expect(inPieces(text, 3), text).rejects.toThrow(SyntaxError);
  }
});

it('keeps the old file and leaves no partial one when writing fails', async () => {
  const uri = `${documentFolder}a.json`;
  await writeText(uri, 'earlier');
  let writes = 0;
  fileFaults.fail = (operation) => operation === 'write' && ++writes === 3;
  await expect(writeJsonChunked(uri, { list: Array(10).fill('x'.repeat(50_000)) })).rejects.toThrow();
  expect([await listFolder(documentFolder), await readText(uri)]).toEqual([['a.json'], 'earlier']);
  await writeJsonChunked(uri, { list: [undefined], none: undefined });
  expect(await readText(uri)).toBe('{"list":[null],"none":null}');
});
