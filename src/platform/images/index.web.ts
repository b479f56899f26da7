import { blobOf } from '../fileSystem/index.web';
import { intoCache } from '../web/pickFiles.web';
import type { EncodedImage, ImageSize, JpegOptions } from './types';

async function withPicture<Result>(
  uri: string,
  work: (picture: ImageBitmap) => Result,
): Promise<Awaited<Result>> {
  const picture = await createImageBitmap(await blobOf(uri));
  try {
    return await work(picture);
  } finally {
    picture.close();
  }
}

export const imageSize = (uri: string): Promise<ImageSize> =>
  withPicture(uri, ({ width, height }) => ({ width, height }));

export function encodeJpeg(uri: string, options: JpegOptions): Promise<EncodedImage> {
  return withPicture(uri, async (picture) => {
    const ratio = picture.width / picture.height;
    const width = Math.round(options.width ?? (options.height ? options.height * ratio : picture.width));
    const height = Math.round(options.height ?? width / ratio);
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('No room for the picture');
    context.imageSmoothingQuality = 'high';
    context.drawImage(picture, 0, 0, width, height);
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: options.quality });
    return { uri: await intoCache(jpeg, '.jpg'), width, height };
  });
}
