import * as MediaLibrary from 'expo-media-library/legacy';

import { withSystemScreen } from '../appState/systemScreen';
import { escapeAddress } from '../shared/fileAddress';
import type { Gallery } from './types';

/** Null in a build without access to the gallery. */
export const gallery: Gallery | null = {
  getPermissionsAsync: () => MediaLibrary.getPermissionsAsync(false, ['photo']),
  requestPermissionsAsync: () =>
    withSystemScreen(() => MediaLibrary.requestPermissionsAsync(false, ['photo'])),
  createAssetAsync: (uri) => MediaLibrary.createAssetAsync(escapeAddress(uri)),
  saveToLibraryAsync: (uri) => MediaLibrary.saveToLibraryAsync(escapeAddress(uri)),
  createAlbumAsync: (name, item, copy) =>
    withSystemScreen(() => MediaLibrary.createAlbumAsync(name, item.id, copy)),
  // The phone asks the user to confirm the deletion.
  deleteAssetsAsync: (items) =>
    withSystemScreen(() => MediaLibrary.deleteAssetsAsync(items.map(({ id }) => id))),
  getAssetsAsync: (options) => MediaLibrary.getAssetsAsync({ ...options, mediaType: 'photo' }),
};
