import { cacheFolder, readBytes, removeFile } from '../fileSystem';
import type { PickedFile } from './types';

/** A picked file is copied into the app's cache, where the user can't delete it. So the app has to. */

/** Deletes the copies of picked files that are no longer needed. Never fails. */
export async function deletePickedCopies(...files: readonly Pick<PickedFile, 'uri'>[]): Promise<void> {
  for (const { uri } of files) {
    if (uri?.startsWith(cacheFolder)) await removeFile(uri).catch(() => undefined);
  }
}

/** Returns the file's content and deletes the copy. */
export async function readPicked(file: Pick<PickedFile, 'uri'>): Promise<Uint8Array> {
  try {
    return await readBytes(file.uri);
  } finally {
    await deletePickedCopies(file);
  }
}
