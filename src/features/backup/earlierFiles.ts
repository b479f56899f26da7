import { listFolder, removeFile } from '@/platform/fileSystem';

/** With the one that is about to be written. */
const STAYING = 3;

/**
 * Backups in the app's own folder can only be shared again, and nobody else can remove them: with the pictures of all
 * visits in each, those of a year would fill the phone. The newest stay.
 */
export async function removeEarlier(folder: string): Promise<void> {
  const names = (await listFolder(folder)).filter((name) => name.startsWith('数据备份')).sort();
  for (const name of names.slice(0, 1 - STAYING)) await removeFile(folder + name).catch(() => undefined);
}
