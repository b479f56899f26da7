import { File } from 'expo-file-system';
import { type ImagePickerResult, launchCameraAsync, launchImageLibraryAsync } from 'expo-image-picker';

import { withSystemScreen } from '../appState/systemScreen';
import { cacheFolder, listFolder } from '../fileSystem';
import { encodeJpeg } from '../images';
import type { PickedImage } from './types';

/** Clear enough to read a meter or a contract, at a fraction of the camera's file size. */
const QUALITY = 0.8;

/** Reads the size from the file, which is a smaller copy: the size given with a picture is the original's. */
const pictures = ({ assets }: ImagePickerResult): PickedImage[] =>
  (assets ?? []).map(({ uri, width, height, fileName, mimeType }) => ({
    uri,
    width,
    height,
    fileName: fileName ?? undefined,
    type: mimeType,
    size: new File(uri).size,
  }));

/** Lets the user pick pictures; any number if there is no limit. Returns an empty list if nothing is picked. */
export async function pickImages({ limit = 0 }: { limit?: number } = {}): Promise<PickedImage[]> {
  const choice = {
    mediaTypes: ['images' as const],
    quality: QUALITY,
    allowsMultipleSelection: limit !== 1,
    selectionLimit: limit,
  };
  return pictures(await withSystemScreen(() => launchImageLibraryAsync(choice)));
}

/** Opens the system's camera; needs the permission `camera`. */
export async function takePhoto(): Promise<PickedImage | null> {
  const taking = () => launchCameraAsync({ mediaTypes: ['images'], quality: QUALITY });
  return pictures(await withSystemScreen(taking))[0] ?? null;
}

const CAMERA_FOLDER = `${cacheFolder}ImagePicker/`;

/** Returns the empty files created for the open camera, which saves the user's photo in one of them. */
export const emptyPhotos = async (): Promise<string[]> =>
  (await listFolder(CAMERA_FOLDER)).map((name) => CAMERA_FOLDER + name).filter((uri) => !new File(uri).size);

/**
 * Returns the photo that was taken while Android had ended the app. The system doesn't pass it to the restarted
 * app, but it is in one of the files that were empty when the camera opened.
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
