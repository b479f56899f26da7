import { blobOf } from '../fileSystem/index.web';
import { permissionState, requestPermission } from '../permissions/index.web';
import { registerDevice } from '../web/device.web';
import { offerDownload } from '../web/offerDownload.web';
import { type KeptItem, memoryGallery } from './memoryGallery';
import type { Gallery } from './types';

const items: KeptItem[] = [];

/** A picture saved to the gallery is downloaded; the list of them lasts until the page is reloaded. */
export const gallery: Gallery | null = memoryGallery(items, {
  state: () => permissionState('photos'),
  ask: () => requestPermission('photos'),
  entered: async (uri) => offerDownload(await blobOf(uri), uri.slice(uri.lastIndexOf('/') + 1)),
});

registerDevice('gallery', { items });
