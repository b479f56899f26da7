import { File } from 'expo-file-system';
import {
  getPendingResultAsync,
  type ImagePickerResult,
  launchCameraAsync,
  launchImageLibraryAsync,
} from 'expo-image-picker';

import { onErrand } from '../appState/errand';
import type { PickedImage } from './types';

/** Clear enough to read a meter or a contract, at a fraction of the camera's file size. */
const QUALITY = 0.8;

/** The size that comes with a picture is that of the original: what is handed on is a smaller copy. */
const pictures = ({ assets }: ImagePickerResult): PickedImage[] =>
  (assets ?? []).map(({ uri, width, height, fileName, mimeType }) => ({
    uri,
    width,
    height,
    fileName: fileName ?? undefined,
    type: mimeType,
    size: new File(uri).size,
  }));

/** Without a limit the user may pick any number; nothing picked gives an empty list. */
export async function pickImages({ limit = 0 }: { limit?: number } = {}): Promise<PickedImage[]> {
  const choice = {
    mediaTypes: ['images' as const],
    quality: QUALITY,
    allowsMultipleSelection: limit !== 1,
    selectionLimit: limit,
  };
  return pictures(await onErrand(() => launchImageLibraryAsync(choice)));
}

/** The system's camera; needs the permission `camera`. */
export async function takePhoto(): Promise<PickedImage | null> {
  const taking = () => launchCameraAsync({ mediaTypes: ['images'], quality: QUALITY });
  return pictures(await onErrand(taking))[0] ?? null;
}

/** What was picked or taken while Android had ended the app; answered once. */
export async function pendingImages(): Promise<PickedImage[]> {
  const result = await getPendingResultAsync();
  return result && 'assets' in result ? pictures(result) : [];
}
