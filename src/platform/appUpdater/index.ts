import { File } from 'expo-file-system';
import { startActivityAsync } from 'expo-intent-launcher';

import { escapeAddress } from '../shared/fileAddress';
import type { AppUpdater } from './types';

const PACKAGE_TYPE = 'application/vnd.android.package-archive';
const GRANT_READ_PERMISSION = 1;

/** A refusal comes at once; what hasn't failed after this time has been launched. */
const LAUNCHED_AFTER_MS = 1_000;

/** Null on a phone that can't install packages. */
export const appUpdater: AppUpdater | null = {
  contentUriOf: async (fileUri) => new File(escapeAddress(fileUri)).contentUri,
  async installApk(contentUri) {
    const intent = { data: contentUri, type: PACKAGE_TYPE, flags: GRANT_READ_PERMISSION };
    // This ends only when the user leaves the installer.
    const installing = startActivityAsync('android.intent.action.VIEW', intent);
    await Promise.race([installing, new Promise((resolve) => setTimeout(resolve, LAUNCHED_AFTER_MS))]);
  },
};
