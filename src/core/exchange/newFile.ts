import { cacheFolder, writeBytes, writeText } from '@/platform/fileSystem';
import { canShareFiles, shareFile } from '@/platform/share';

export const NO_SHARE_SHEET = '当前设备不支持文件分享';

const UNSAFE = /[\\:*?"<>|#%\u0000-\u001f]/g;

/** The last part of a name or path, so that it can lead into no other folder. */
export const harmlessFileName = (name: string): string =>
  name.split('/').at(-1)!.replace(UNSAFE, '_').replace(/^\.+/, '');

export interface NewFile {
  name: string;
  /** A text is written as UTF-8. */
  content: string | Uint8Array;
  /** The MIME type. */
  type?: string;
  /** Of the share sheet. */
  title?: string;
  /** With its closing "/"; the cache folder unless given. */
  folder?: string;
}

/**
 * Writes the file, over one of the same name, and hands it to the share sheet; done when that has closed. On a phone
 * without one the file is there and `isShared` is false. Fails when writing or sharing went wrong.
 */
export async function shareNewFile(file: NewFile): Promise<{ uri: string; isShared: boolean }> {
  const { name, content, type, title, folder = cacheFolder } = file;
  const uri = folder + (harmlessFileName(name) || 'file');
  await (typeof content === 'string' ? writeText(uri, content) : writeBytes(uri, content));
  const isShared = await canShareFiles();
  if (isShared) await shareFile(uri, { type, title });
  return { uri, isShared };
}
