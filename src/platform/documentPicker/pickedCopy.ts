import { cacheFolder, readBytes, removeFile } from '../fileSystem';
import type { PickedFile } from './types';

/** A picked file is copied into the app's cache, where nobody can reach or delete it. */

/** For a file that was dealt with or is not wanted after all. Never fails. */
export async function dropPicked(...files: readonly Pick<PickedFile, 'uri'>[]): Promise<void> {
  for (const { uri } of files) {
    if (uri?.startsWith(cacheFolder)) await removeFile(uri).catch(() => undefined);
  }
}

/** What it holds; the copy goes. */
export async function readPicked(file: Pick<PickedFile, 'uri'>): Promise<Uint8Array> {
  try {
    return await readBytes(file.uri);
  } finally {
    await dropPicked(file);
  }
}
