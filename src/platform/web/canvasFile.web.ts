import { intoCache } from './pickFiles.web';

/**
 * Saves a canvas as an image in the cache folder. Not with `toBlob`, which waits until the page is idle: beside
 * a running camera, that takes a second or more.
 */
export async function canvasIntoCache(
  canvas: HTMLCanvasElement,
  format: 'jpg' | 'png',
  quality: number,
): Promise<string> {
  const address = canvas.toDataURL(format === 'png' ? 'image/png' : 'image/jpeg', quality);
  const image = await (await fetch(address)).blob();
  if (image.size === 0) throw new Error('No room for the picture');
  return intoCache(image, `.${format}`);
}
