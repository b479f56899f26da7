import { fileInfo } from '../fileSystem/index.node';
import { onNewPhone } from '../node/newPhone';
import type { ShareOptions } from './types';

const newSheet = () => ({
  available: true,
  shared: [] as ({ uri: string } & ShareOptions)[],
  /** The MIME types for which the phone has an app. */
  readers: ['application/pdf'],
  opened: [] as string[],
});

export const shareSheet = newSheet();
onNewPhone(() => void Object.assign(shareSheet, newSheet()));

export const canShareFiles = async (): Promise<boolean> => shareSheet.available;

export async function shareFile(uri: string, options: ShareOptions = {}): Promise<void> {
  if (!(await fileInfo(uri)).exists) throw new Error(`File not found: ${uri}`);
  shareSheet.shared.push({ uri, ...options });
}

export async function openFile(uri: string, type: string): Promise<boolean> {
  if (!shareSheet.readers.includes(type)) return false;
  shareSheet.opened.push(uri);
  return true;
}
