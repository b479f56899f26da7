import { File } from 'expo-file-system';

import { escapeAddress } from '../shared/fileAddress';
import { viewContent } from '../shared/viewContent';
import type { AppUpdater } from './types';

const PACKAGE_TYPE = 'application/vnd.android.package-archive';

/** Null on a phone that can't install packages. */
export const appUpdater: AppUpdater | null = {
  contentUriOf: async (fileUri) => new File(escapeAddress(fileUri)).contentUri,
  installApk: (contentUri) => viewContent(contentUri, PACKAGE_TYPE),
};
