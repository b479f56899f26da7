import { documentFolder, fileInfo, listFolder, removeFile } from '@/platform/fileSystem';

import { COPY_FOLDER } from './fileNames';

/** Folders of the app that exports are written to. */
export const JSON_FOLDER = `${documentFolder}backups/`;
const FOLDERS = [documentFolder, JSON_FOLDER, documentFolder + COPY_FOLDER];

/** Matches the file name of an export: its kind and day, and ".part" if the app ended while writing it. */
const EXPORTED = /^(\D+)_\d{4}-?\d\d-?\d\d.*\.(?:json|zip|csv|xlsx)(\.part)?$/;

const STAYING = 3;
const HOUR_MS = 3_600_000;

/**
 * Deletes all but the newest exports of each kind from the app's own folders, where the user can't delete them.
 * With the pictures of all visits in each, they would fill the phone. Never throws.
 */
export async function removeOlderCopies(): Promise<void> {
  try {
    const now = Date.now();
    const kinds = new Map<string, { uri: string; name: string; at: number }[]>();
    for (const folder of FOLDERS) {
      for (const name of await listFolder(folder)) {
        const [, kind, isPart] = EXPORTED.exec(name) ?? [];
        if (!kind) continue;
        const uri = folder + name;
        const at = (await fileInfo(uri)).modifiedAt ?? 0;
        // A file that is still being written has changed recently.
        if (isPart && now - at > HOUR_MS) await removeFile(uri);
        // A time in the future means that the phone's clock is or was wrong. Such files are ordered by name.
        if (!isPart) kinds.set(kind, [...(kinds.get(kind) ?? []), { uri, name, at: at > now ? 0 : at }]);
      }
    }
    for (const copies of kinds.values()) {
      copies.sort((one, other) => other.at - one.at || (one.name < other.name ? 1 : -1));
      for (const { uri } of copies.slice(STAYING)) await removeFile(uri);
    }
  } catch (error) {
    console.warn('[ownCopies] 较早的备份未能清理:', error);
  }
}
