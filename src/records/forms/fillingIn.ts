import { makeId } from '@/core/lib/ids';
import { cacheFolder, copyFile } from '@/platform/fileSystem';
import { showToast } from '@/ui/feedback/toast';

/** Copies a kept file back to the cache: no record refers to it yet, so it would be deleted otherwise. */
export async function copyToCache(file: string): Promise<string> {
  if (!file.startsWith('file:')) return file;
  const copy = `${cacheFolder}${makeId('file')}${/\.\w+$/.exec(file)?.[0] ?? ''}`;
  await copyFile(file, copy);
  return copy;
}

/** Tells the user that kept entries are back. `day` names the date they belong to. */
export const sayFilledIn = (day = ''): void =>
  showToast({ kind: 'info', title: '已填入上次未保存的内容', text: `${day}不需要时，返回并放弃修改即可` });
