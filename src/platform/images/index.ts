import { File, FileMode } from 'expo-file-system';
import { ImageManipulator, type ImageRef, SaveFormat } from 'expo-image-manipulator';

import { escapeAddress } from '../shared/fileAddress';
import { StorageFullError } from '../shared/storageFull';
import { HEADER_BYTES, sizeInHeader } from './imageHeader';
import type { EncodedImage, ImageSize, JpegOptions } from './types';

/** Opens a picture, resized if wanted, and releases it after the work: a photo takes some 50 MB of memory. */
async function withPicture<Result>(
  uri: string,
  { width, height }: Partial<ImageSize>,
  work: (picture: ImageRef) => Result,
): Promise<Awaited<Result>> {
  const context = ImageManipulator.manipulate(escapeAddress(uri));
  if (width || height) context.resize({ width, height });
  const picture = await context.renderAsync();
  try {
    return await work(picture);
  } finally {
    picture.release();
    context.release();
  }
}

function sizeInFile(uri: string): ImageSize | null {
  const file = new File(escapeAddress(uri)).open(FileMode.ReadOnly);
  try {
    return sizeInHeader(file.readBytes(HEADER_BYTES));
  } finally {
    file.close();
  }
}

/** Reads the size from the file's first bytes if possible, because opening the whole picture takes long. */
export async function imageSize(uri: string): Promise<ImageSize> {
  const told = uri.startsWith('file:') ? sizeInFile(uri) : null;
  return told ?? withPicture(uri, {}, ({ width, height }) => ({ width, height }));
}

const END_OF_JPEG = [0xff, 0xd9];

function isWholeJpeg(file: File): boolean {
  const handle = file.open(FileMode.ReadOnly);
  try {
    handle.offset = Math.max(0, file.size - END_OF_JPEG.length);
    return handle.readBytes(END_OF_JPEG.length).join() === END_OF_JPEG.join();
  } finally {
    handle.close();
  }
}

/** Saves the picture as a new file in the cache folder. */
export function encodeJpeg(uri: string, { quality, ...size }: JpegOptions): Promise<EncodedImage> {
  return withPicture(uri, size, async (picture) => {
    const saved = await picture.saveAsync({ format: SaveFormat.JPEG, compress: quality });
    // On a full phone, Android writes only part of the picture and reports no error.
    const file = new File(saved.uri);
    if (!isWholeJpeg(file)) {
      file.delete();
      throw new StorageFullError();
    }
    return { uri: saved.uri, width: saved.width, height: saved.height };
  });
}
