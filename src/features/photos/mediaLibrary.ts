import { gallery } from '@/platform/gallery';
import type { Gallery, GalleryAccess } from '@/platform/gallery/types';

/** The phone's photo gallery. Request access first, and only continue when `status` is "granted". */

async function missing(): Promise<never> {
  throw new Error('The media library is not available');
}

const noAccess = async (): Promise<GalleryAccess> => ({
  status: 'denied',
  canAskAgain: false,
  granted: false,
  expires: 'never',
});

/** Used by builds without the gallery. */
const NONE: Gallery = {
  requestPermissionsAsync: noAccess,
  getPermissionsAsync: noAccess,
  getAssetsAsync: async () => ({ assets: [], endCursor: null, hasNextPage: false, totalCount: 0 }),
  createAssetAsync: missing,
  saveToLibraryAsync: missing,
  createAlbumAsync: missing,
  deleteAssetsAsync: missing,
};

if (!gallery) console.warn('The photo gallery is not available in this build');

export const {
  requestPermissionsAsync,
  getPermissionsAsync,
  createAssetAsync,
  saveToLibraryAsync,
  saveToLibraryAsync: saveToGalleryAsync,
  createAlbumAsync,
  deleteAssetsAsync,
  getAssetsAsync,
} = gallery ?? NONE;
