import { File } from 'expo-file-system';
import { type ImagePickerResult, launchCameraAsync, launchImageLibraryAsync } from 'expo-image-picker';

import { onErrand } from '../appState/errand';
import { cacheFolder, listFolder } from '../fileSystem';
import { encodeJpeg } from '../images';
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

const CAMERA_FOLDER = `${cacheFolder}ImagePicker/`;

/** The files that the open camera has been given for its photo: it fills one when the user takes it. */
export const emptyPhotos = async (): Promise<string[]> =>
  (await listFolder(CAMERA_FOLDER)).map((name) => CAMERA_FOLDER + name).filter((uri) => !new File(uri).size);

/**
 * The photo that was taken while Android had ended the app. Nobody hands it over to the new start, but it lies in one of
 * the files that were empty when the user went into the camera.
 */
export const pendingImages = (files: readonly string[]): Promise<PickedImage[]> =>
  Promise.all(
    files
      .filter((uri) => new File(uri).size > 0)
      .map(async (uri) => {
        const photo = await encodeJpeg(uri, { quality: QUALITY });
        return { ...photo, type: 'image/jpeg', size: new File(photo.uri).size };
      }),
  );
