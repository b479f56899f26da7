import { registerDevice } from '../web/device.web';
import type { AppUpdater } from './types';

const installed: string[] = [];
let failure: string | null = null;

export const appUpdater: AppUpdater | null = {
  contentUriOf: async (fileUri) => fileUri.replace('file:///', 'content://files/'),
  async installApk(contentUri) {
    if (failure) throw new Error(failure);
    installed.push(contentUri);
  },
};

registerDevice('appUpdater', { installed, fail: (message: string | null) => void (failure = message) });
