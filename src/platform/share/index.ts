import { isAvailableAsync, shareAsync } from 'expo-sharing';

import { escapeAddress } from '../shared/fileAddress';
import type { ShareOptions } from './types';

export const canShareFiles = (): Promise<boolean> => isAvailableAsync();

/** Hands a file to the share sheet; done when the sheet has closed, whatever was chosen. */
export const shareFile = (uri: string, { type, title }: ShareOptions = {}): Promise<void> =>
  shareAsync(escapeAddress(uri), { mimeType: type, dialogTitle: title });
