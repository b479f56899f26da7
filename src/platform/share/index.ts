import { File } from 'expo-file-system';
import { isAvailableAsync, shareAsync } from 'expo-sharing';

import { escapeAddress } from '../shared/fileAddress';
import { viewContent } from '../shared/viewContent';
import type { ShareOptions } from './types';

export const canShareFiles = (): Promise<boolean> => isAvailableAsync();

/** Opens the share sheet for a file. Resolves when it has closed, whatever the user chose. */
export const shareFile = (uri: string, { type, title }: ShareOptions = {}): Promise<void> =>
  shareAsync(escapeAddress(uri), { mimeType: type, dialogTitle: title });

/** Opens a file in the phone's own app for its MIME type; false when there is none. */
export const openFile = (uri: string, type: string): Promise<boolean> =>
  viewContent(new File(escapeAddress(uri)).contentUri, type).then(
    () => true,
    () => false,
  );
