import type { ImageSize } from './types';

/** Bytes to read from a file: enough to get past the EXIF data and the thumbnail to the size. */
export const HEADER_BYTES = 256 * 1024;

const PNG = 0x89504e47;
const EXIF = 0x45786966;
const ORIENTATION = 0x0112;

/**
 * Returns whether a JPEG segment contains the size: all markers in this range do, except three for tables.
 */
const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);

/** Tells whether the EXIF data at `start` say that the picture is rotated by 90°. */
function isTurned(view: DataView, start: number): boolean {
  const little = view.getUint16(start) === 0x4949;
  const directory = start + view.getUint32(start + 4, little);
  for (let left = view.getUint16(directory, little), entry = directory + 2; left > 0; left--, entry += 12) {
    if (view.getUint16(entry, little) === ORIENTATION) return view.getUint16(entry + 8, little) >= 5;
  }
  return false;
}

function jpegSize(view: DataView): ImageSize | null {
  let turned = false;
  for (let at = 2; view.getUint8(at) === 0xff; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint8(at + 1);
    if (marker === 0xe1 && view.getUint32(at + 4) === EXIF) turned = isTurned(view, at + 10);
    if (!isFrame(marker)) continue;
    const [height, width] = [view.getUint16(at + 5), view.getUint16(at + 7)];
    return turned ? { width: height, height: width } : { width, height };
  }
  return null;
}

/** Reads the picture's size from the first bytes of a JPEG or PNG; null if they don't contain it. */
export function sizeInHeader(bytes: Uint8Array): ImageSize | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (view.getUint32(0) === PNG) return { width: view.getUint32(16), height: view.getUint32(20) };
    return view.getUint16(0) === 0xffd8 ? jpegSize(view) : null;
  } catch {
    // The file, or what was read of it, ends before the size.
    return null;
  }
}
