import { blobOf } from '../fileSystem/index.web';
import { fileNameOf } from '../shared/fileAddress';
import { registerDevice } from '../web/device.web';
import { offerDownload } from '../web/offerDownload.web';
import type { ShareOptions } from './types';

const shared: ({ name: string } & ShareOptions)[] = [];
let available = true;

export const canShareFiles = async (): Promise<boolean> => available;

/** Downloads the file, which is how a browser shares it. */
export async function shareFile(uri: string, options: ShareOptions = {}): Promise<void> {
  const name = fileNameOf(uri);
  offerDownload(await blobOf(uri), name);
  shared.push({ name, ...options });
}

/** Not needed, because the browser shows what it has downloaded. */
export const openFile = async (_uri: string, _type: string): Promise<boolean> => false;

registerDevice('share', { shared, available: (given: boolean) => void (available = given) });
