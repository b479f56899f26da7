import { expect, it } from 'vitest';

import { sizeInHeader } from './imageHeader';
import { jpegOfSize } from './index.node';

/** Returns a JPEG with EXIF data that contain only the orientation. */
function turned(orientation: number, little: boolean): Uint8Array {
  const note = new DataView(new ArrayBuffer(36));
  note.setUint32(0, 0xffe10022);
  note.setUint32(4, 0x45786966);
  note.setUint16(10, little ? 0x4949 : 0x4d4d);
  note.setUint16(12, 42, little);
  note.setUint32(14, 8, little);
  note.setUint16(18, 1, little);
  note.setUint16(20, 0x0112, little);
  note.setUint16(22, 3, little);
  note.setUint32(24, 1, little);
  note.setUint16(28, orientation, little);
  const picture = jpegOfSize(4000, 3000);
  return new Uint8Array([...picture.slice(0, 2), ...new Uint8Array(note.buffer), ...picture.slice(2)]);
}

const png = new Uint8Array(24);
png.set([0x89, 0x50, 0x4e, 0x47]);
png.set([1, 0x2c, 0, 0, 0, 200], 18);

it.each([
  ['a JPEG', jpegOfSize(1601, 1), [1601, 1]],
  ['a PNG', png, [300, 200]],
  ['a JPEG taken upright', turned(6, true), [3000, 4000]],
  ['a JPEG taken upright, in the other byte order', turned(8, false), [3000, 4000]],
  ['a JPEG upside down', turned(3, false), [4000, 3000]],
])('reads the displayed size of %s', (_name, bytes, [width, height]) => {
  expect(sizeInHeader(bytes)).toEqual({ width, height });
});

it.each([
  ['an empty file', new Uint8Array()],
  ['another kind of file', new TextEncoder().encode('%PDF-1.7 and so on')],
  ['a truncated JPEG', turned(6, true).slice(0, 40)],
])('returns no size for %s', (_name, bytes) => {
  expect(sizeInHeader(bytes)).toBeNull();
});
