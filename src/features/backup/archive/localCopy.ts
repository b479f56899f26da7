import {
  copyFile,
  documentFolder,
  downloadsFolder,
  fileInfo,
  makeFolder,
  removeFile,
} from '@/platform/fileSystem';
import { checkPermission, requestPermission } from '@/platform/permissions';

import type { Member } from '../data/backupData';
import { COPY_FOLDER, lastPartOf } from '../fileNames';
import { type FullBackup, writeFullBackup } from './fullExport';
import { numberedName } from './names';
import type { OnProgress } from './packing';

/** Copies the full backup to where file managers find it and where it stays when the app is removed. */

export interface LocalBackup extends Omit<FullBackup, 'uri'> {
  /** Address of the copy, or of the archive itself if it couldn't be copied. */
  savedPath: string;
  /** The copy is in the download folder. */
  external: boolean;
  /** The copy is only among the app's own files, so the user should be offered to share it. */
  fellBackToShare: boolean;
  shareUri?: string;
}

/** Offered to screens; none calls it. */
export const checkStoragePermission = (): Promise<boolean> => checkPermission('storage').catch(() => false);

export async function requestStoragePermission(): Promise<boolean> {
  try {
    return (await checkPermission('storage')) || (await requestPermission('storage'));
  } catch (error) {
    console.error('[localBackup] requestStoragePermission error:', error);
    return false;
  }
}

/** Returns an address without a file, since a copy that fails deletes its target. */
async function unusedAddress(folder: string, name: string): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    const address = folder + numberedName(name, attempt);
    if (!(await fileInfo(address)).exists) return address;
  }
}

/** Copies the archive, then deletes the original. Returns the copy's address, or null if copying fails. */
async function copyInto(parent: string, uri: string, failure: string): Promise<string | null> {
  const folder = parent + COPY_FOLDER;
  await makeFolder(folder).catch((error: unknown) =>
    console.warn('[localBackup] ensureDir failed:', folder, error),
  );
  try {
    const copy = await unusedAddress(folder, lastPartOf(uri) || `数据备份_${Date.now()}.zip`);
    await copyFile(uri, copy);
    await removeFile(uri).catch(() => undefined);
    return copy;
  } catch (error) {
    console.warn(failure, error);
    return null;
  }
}

/**
 * Makes a full backup and copies it to the download folder, or else among the app's own files. Throws only if
 * no backup can be made.
 */
export async function exportBackupToLocal(
  onProgress?: OnProgress,
  withheld?: readonly Member[],
): Promise<LocalBackup> {
  const { uri, ...content } = await writeFullBackup(onProgress, withheld);
  if (await requestStoragePermission()) {
    const savedPath = await copyInto(downloadsFolder, uri, '[localBackup] 写外部存储失败，回退分享:');
    if (savedPath) return { ...content, savedPath, external: true, fellBackToShare: false };
  }
  const savedPath = (await copyInto(documentFolder, uri, '[localBackup] 私有目录回退也失败:')) ?? uri;
  return { ...content, savedPath, external: false, fellBackToShare: true, shareUri: savedPath };
}
