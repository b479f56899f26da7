import { readBytes } from './fileSystem.node';
import type { Gallery } from './gallery.types';
import { memoryGallery, type KeptItem } from './memoryGallery';
import { onNewPhone } from './node/newPhone';
import { permissionState, requestPermission } from './permissions.node';

export const galleryItems: KeptItem[] = [];
onNewPhone(() => void (galleryItems.length = 0));

export const gallery: Gallery | null = memoryGallery(galleryItems, {
  state: () => permissionState('photos'),
  ask: () => requestPermission('photos'),
  entered: async (uri) => void (await readBytes(uri)),
});
