import { imageSize } from '../images/index.web';
import { extensionOf, intoCache, pickFiles } from '../web/pickFiles.web';
import type { PickedImage } from './types';

async function picture(file: File): Promise<PickedImage> {
  const uri = await intoCache(file, extensionOf(file.name));
  return { uri, ...(await imageSize(uri)), fileName: file.name, type: file.type, size: file.size };
}

export async function pickImages({ limit = 0 }: { limit?: number } = {}): Promise<PickedImage[]> {
  const files = await pickFiles({ accept: 'image/*', multiple: limit !== 1 });
  return Promise.all(files.slice(0, limit || undefined).map(picture));
}

export async function takePhoto(): Promise<PickedImage | null> {
  const [file] = await pickFiles({ accept: 'image/*', camera: true });
  return file ? picture(file) : null;
}

/** A page that was closed can't receive a photo. */
export const emptyPhotos = async (): Promise<string[]> => [];
export const pendingImages = async (): Promise<PickedImage[]> => [];
