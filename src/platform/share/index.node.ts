import { fileInfo } from '../fileSystem/index.node';
import { onNewPhone } from '../node/newPhone';
import type { ShareOptions } from './types';

const newSheet = () => ({ available: true, shared: [] as ({ uri: string } & ShareOptions)[] });

export const shareSheet = newSheet();
onNewPhone(() => void Object.assign(shareSheet, newSheet()));

export const canShareFiles = async (): Promise<boolean> => shareSheet.available;

export async function shareFile(uri: string, options: ShareOptions = {}): Promise<void> {
  if (!(await fileInfo(uri)).exists) throw new Error(`File not found: ${uri}`);
  shareSheet.shared.push({ uri, ...options });
}
