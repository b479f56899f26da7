import { cacheFolder, readBytes, writeBytes } from '../fileSystem/index.node';
import { sizeInHeader } from './imageHeader';
import type { EncodedImage, ImageSize, JpegOptions } from './types';

/** Returns the shortest JPEG header that contains this size, filled up to the number of bytes. */
export function jpegOfSize(width: number, height: number, bytes = 32): Uint8Array {
  const jpeg = new Uint8Array(Math.max(bytes, 32));
  const frame = [0xff, 0xd8, 0xff, 0xc0, 0, 17, 8, height >> 8, height & 255, width >> 8, width & 255];
  jpeg.set(frame);
  return jpeg;
}

function sizeOf(bytes: Uint8Array): ImageSize {
  const size = sizeInHeader(bytes);
  if (!size) throw new Error('Not a picture');
  return size;
}

let encoded = 0;

export const imageSize = async (uri: string): Promise<ImageSize> => sizeOf(await readBytes(uri));

/** Doesn't encode anything: writes a JPEG header of the requested size, shorter for a lower quality. */
export async function encodeJpeg(uri: string, options: JpegOptions): Promise<EncodedImage> {
  const original = await readBytes(uri);
  const { width: from, height: to } = sizeOf(original);
  const width = options.width ?? Math.round(options.height ? (options.height * from) / to : from);
  const height = options.height ?? Math.round((width * to) / from);
  const copy = `${cacheFolder}encoded-${++encoded}.jpg`;
  await writeBytes(copy, jpegOfSize(width, height, Math.round(original.length * options.quality)));
  return { uri: copy, width, height };
}
