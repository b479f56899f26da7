import { intoCache } from './pickFiles.web';

/** Encodes at once: `toBlob` waits for the page to be idle, which takes a second and more beside a running camera. */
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
