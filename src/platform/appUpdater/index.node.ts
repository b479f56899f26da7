import { onNewPhone } from '../node/newPhone';
import type { AppUpdater } from './types';

const newInstaller = () => ({ installed: [] as string[], failure: null as string | null });

export const packageInstaller = newInstaller();

const present: AppUpdater = {
  contentUriOf: async (fileUri) => fileUri.replace('file:///', 'content://files/'),
  async installApk(contentUri) {
    if (packageInstaller.failure) throw new Error(packageInstaller.failure);
    packageInstaller.installed.push(contentUri);
  },
};

export let appUpdater: AppUpdater | null = present;

/** Simulates a phone with or without the module. */
export function installAppUpdater(installed: boolean): void {
  appUpdater = installed ? present : null;
}

onNewPhone(() => {
  Object.assign(packageInstaller, newInstaller());
  installAppUpdater(true);
});
