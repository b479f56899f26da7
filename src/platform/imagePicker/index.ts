import { File } from 'expo-file-system';
import { type ImagePickerResult, launchCameraAsync, launchImageLibraryAsync } from 'expo-image-picker';

import { onErrand } from '../appState/errand';
import { cacheFolder, fileInfo, listFolder } from '../fileSystem';
import { imageSize } from '../images';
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
const STARTED_AT = Date.now();

/**
 * The photo that was taken while Android had ended the app, which its user had left at that time. Nobody hands it over to
 * the new start, but the camera has written it where the app had asked for it.
 */
export async function pendingImages(leftAt: number): Promise<PickedImage[]> {
  const addresses = (await listFolder(CAMERA_FOLDER)).map((name) => CAMERA_FOLDER + name);
  const files = await Promise.all(addresses.map(async (uri) => ({ uri, ...(await fileInfo(uri)) })));
  const [taken] = files
    .filter(({ size, modifiedAt }) => size > 0 && modifiedAt! > leftAt && modifiedAt! < STARTED_AT)
    // What came later is another form's.
    .sort((one, other) => one.modifiedAt! - other.modifiedAt!);
  return taken
    ? [{ uri: taken.uri, ...(await imageSize(taken.uri)), type: 'image/jpeg', size: taken.size }]
    : [];
}
