import path from 'node:path';

import type { Engine } from '../engine/Engine';
import type { Disk, NamedFile } from './Disk';
import { leaveApp } from './system';
import { sizeOf } from './pictures';

/**
 * Simulates the system's dialogs for pictures, documents, dates and times. A dialog without a prepared choice
 * is cancelled.
 */
export function pickers(engine: Engine, disk: Disk) {
  const choices = { files: [] as NamedFile[][], moments: [] as Date[] };
  /** How long the user looks for pictures and documents. */
  const state = { lastingMs: 0 };

  const picking = (folder: string, describe: (file: NamedFile) => object) => async () => {
    const assets = choices.files.shift()?.map((file) => ({
      uri: disk.cache(folder, path.extname(file.name), file.buffer),
      mimeType: file.mimeType,
      ...describe(file),
    }));
    await leaveApp(engine, null, state.lastingMs);
    return { canceled: !assets, assets: assets ?? null };
  };
  const pickImages = picking('ImagePicker', ({ name, buffer }) => ({
    type: 'image',
    fileName: name,
    ...sizeOf(buffer),
  }));
  engine.expoModule('ExponentImagePicker', {
    launchImageLibraryAsync: pickImages,
    /**
     * The camera writes to an empty file, which is read and deleted when the user returns. If the app has ended
     * meanwhile, the file stays.
     */
    async launchCameraAsync() {
      const photo = choices.files[0]?.[0];
      const file = disk.cache('ImagePicker', '.jpeg', Buffer.alloc(0));
      if (photo) engine.clock.after(state.lastingMs / 2, () => disk.write(file, photo.buffer));
      const result = await pickImages();
      disk.remove(file);
      return result;
    },
  });
  engine.expoModule('ExpoDocumentPicker', {
    getDocumentAsync: picking('DocumentPicker', ({ name, buffer }) => ({ name, size: buffer.length })),
  });

  for (const kind of ['Date', 'Time']) {
    const dialog = {
      async open() {
        const moment = choices.moments.shift();
        if (!moment) return { action: 'dismissedAction' };
        return {
          action: `${kind.toLowerCase()}SetAction`,
          timestamp: moment.getTime(),
          utcOffset: -moment.getTimezoneOffset(),
        };
      },
      dismiss: async () => true,
    };
    engine.nativeModule(`RNC${kind}Picker`, dialog);
    engine.nativeModule(`RNCMaterial${kind}Picker`, dialog);
  }

  return Object.assign(state, {
    /** Prepares the choice in the next dialog for pictures or documents, or the next camera photo. */
    willPick: (...files: NamedFile[]) => void choices.files.push(files),
    /** Prepares the user's choice in the next dialog for a date or time. */
    willPickMoment: (moment: Date) => void choices.moments.push(moment),
  });
}
