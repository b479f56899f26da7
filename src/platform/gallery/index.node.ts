import { readBytes } from '../fileSystem/index.node';
import { onNewPhone } from '../node/newPhone';
import { permissionState, requestPermission } from '../permissions/index.node';
import { type KeptItem, memoryGallery } from './memoryGallery';
import type { Gallery } from './types';

export const galleryItems: KeptItem[] = [];
onNewPhone(() => void (galleryItems.length = 0));

export const gallery: Gallery | null = memoryGallery(galleryItems, {
  state: () => permissionState('photos'),
  ask: () => requestPermission('photos'),
  entered: async (uri) => void (await readBytes(uri)),
});
