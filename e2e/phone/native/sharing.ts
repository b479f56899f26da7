import type { Engine } from '../engine/Engine';
import { type Disk, type NamedFile, nameOf } from './Disk';

/** Simulates the share sheet. Returns what was handed to it, oldest first. */
export function sharing(engine: Engine, disk: Disk) {
  const shared = { files: [] as NamedFile[], texts: [] as string[] };
  engine.expoModule('ExpoSharing', {
    async shareAsync(uri: string, { mimeType = '' }) {
      if (!uri.startsWith('file:')) throw new Error('Only local file URLs are supported');
      shared.files.push({ name: nameOf(uri), mimeType, buffer: disk.read(uri) });
    },
  });
  engine.nativeModule('ShareModule', {
    async share({ message }: { message: string }) {
      shared.texts.push(message);
      return { action: 'sharedAction' };
    },
  });
  return shared;
}
