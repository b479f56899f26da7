import { registerDevice } from './device.web';
import { blobOf } from './fileSystem.web';
import type { Gallery } from './gallery.types';
import { memoryGallery, type KeptItem } from './memoryGallery';
import { offerDownload } from './offerDownload.web';
import { permissionState, requestPermission } from './permissions.web';

const items: KeptItem[] = [];

/** A picture saved to the gallery is downloaded; the list of them lasts until the page is reloaded. */
export const gallery: Gallery | null = memoryGallery(items, {
  state: () => permissionState('photos'),
  ask: () => requestPermission('photos'),
  entered: async (uri) => offerDownload(await blobOf(uri), uri.slice(uri.lastIndexOf('/') + 1)),
});

registerDevice('gallery', { items });
