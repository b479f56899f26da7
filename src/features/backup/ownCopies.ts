import { documentFolder, fileInfo, listFolder, removeFile } from '@/platform/fileSystem';

import { COPY_FOLDER } from './fileNames';

/** Where the app leaves what it has exported. */
export const JSON_FOLDER = `${documentFolder}backups/`;
const FOLDERS = [documentFolder, JSON_FOLDER, documentFolder + COPY_FOLDER];

/** The name of an export: its kind and its day. One that the end of the app has broken off ends in ".part". */
const EXPORTED = /^(\D+)_\d{4}-?\d\d-?\d\d.*\.(?:json|zip|csv|xlsx)(\.part)?$/;

const STAYING = 3;
const HOUR_MS = 3_600_000;

/**
 * Exports in the app's own folders can only be shared again, and nobody else can remove them: with the pictures of all
 * visits in each, those of a year would fill the phone. Of each kind the newest stay. Never fails.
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
        // One that is being written has changed just now.
        if (isPart && now - at > HOUR_MS) await removeFile(uri);
        // The phone's clock may have been wrong, or is now: then their names tell.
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
