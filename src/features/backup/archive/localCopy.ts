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

/** A copy of the full backup where a file manager finds it, and where it outlives the app. */

export interface LocalBackup extends Omit<FullBackup, 'uri'> {
  /** Of the copy; of the archive itself when none could be made. */
  savedPath: string;
  /** It lies in the download folder. */
  external: boolean;
  /** It does not, and is to be offered on the share sheet. */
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

/** Never the address of an earlier copy: a copying that fails takes its target with it. */
async function unusedAddress(folder: string, name: string): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    const address = folder + numberedName(name, attempt);
    if (!(await fileInfo(address)).exists) return address;
  }
}

/** The archive goes once its copy is written. Answers the copy's address, null when there is none. */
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

/** Fails only when the archive cannot be made. */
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
