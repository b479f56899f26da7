import { expect, it } from 'vitest';

import { textOf } from '.';

it('decodes characters of every byte length across chunk boundaries', () => {
  // The slices end at different places within a character.
  const text = 'a%é喀😀"\n'.repeat(3000);
  expect(textOf(new TextEncoder().encode(text))).toBe(text);
  expect(textOf(new Uint8Array())).toBe('');
});

it.each([
  ['cut off within a character', [0x61, 0xe5, 0x96], 'a\ufffd'],
  ['in another encoding', [0xbf, 0xa6, 0x61], '\ufffd\ufffda'],
  [
    'missing the start of a character',
    [0xe5, ...Array<number>(5000).fill(0x80)],
    `\u5000${'\ufffd'.repeat(4998)}`,
  ],
])('marks invalid bytes in text that is %s', (_, bytes, text) =>
  expect(textOf(new Uint8Array(bytes))).toBe(text),
);
