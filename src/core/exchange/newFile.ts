import { cacheFolder, writeBytes, writeText } from '@/platform/fileSystem';
import { canShareFiles, shareFile } from '@/platform/share';

export const NO_SHARE_SHEET = '当前设备不支持文件分享';

const UNSAFE = /[\\:*?"<>|#%\u0000-\u001f]/g;

/** Returns a safe file name: only the last part of a path, so that it can't point to another folder. */
export const harmlessFileName = (name: string): string =>
  name.split('/').at(-1)!.replace(UNSAFE, '_').replace(/^\.+/, '');

export interface NewFile {
  name: string;
  /** A text is written as UTF-8. */
  content: string | Uint8Array;
  /** The MIME type. */
  type?: string;
  /** Title of the share sheet. */
  title?: string;
  /** Folder with a trailing "/"; the cache folder by default. */
  folder?: string;
}

/**
 * Writes the file, replacing one of the same name, and opens the share sheet; resolves when that has closed. On
 * a phone without one, the file is written and `isShared` is false. Throws when writing or sharing fails.
 */
export async function shareNewFile(file: NewFile): Promise<{ uri: string; isShared: boolean }> {
  const { name, content, type, title, folder = cacheFolder } = file;
  const uri = folder + (harmlessFileName(name) || 'file');
  await (typeof content === 'string' ? writeText(uri, content) : writeBytes(uri, content));
  const isShared = await canShareFiles();
  if (isShared) await shareFile(uri, { type, title });
  return { uri, isShared };
}
