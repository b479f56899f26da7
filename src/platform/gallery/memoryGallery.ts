import type { PermissionState } from '../permissions/types';
import type { Gallery, GalleryAccess, GalleryItem } from './types';

interface Access {
  state(): Promise<PermissionState>;
  ask(): Promise<boolean>;
  /** Called with every picture that enters the gallery. */
  entered(uri: string): Promise<void>;
}

export type KeptItem = GalleryItem & { album?: string };

/** Creates a gallery for platforms without one: a list, newest first. */
export function memoryGallery(items: KeptItem[], { state, ask, entered }: Access): Gallery {
  async function access(): Promise<GalleryAccess> {
    const current = await state();
    const status = current === 'blocked' ? 'denied' : current;
    return { status, granted: current === 'granted', canAskAgain: current !== 'blocked', expires: 'never' };
  }

  async function add(uri: string): Promise<GalleryItem> {
    if (!(await access()).granted) throw new Error('Missing permission for the gallery');
    await entered(uri);
    const item = { id: `${Date.now()}-${items.length}`, uri, filename: uri.slice(uri.lastIndexOf('/') + 1) };
    items.unshift(item);
    return item;
  }

  return {
    getPermissionsAsync: access,
    async requestPermissionsAsync() {
      await ask();
      return access();
    },
    createAssetAsync: add,
    saveToLibraryAsync: async (uri) => void (await add(uri)),
    async createAlbumAsync(name, { id }, copy) {
      const item = items.find((kept) => kept.id === id);
      if (!item) throw new Error('No such item in the gallery');
      if (copy) items.unshift({ ...item, id: `${id}-${name}`, album: name });
      else item.album = name;
      return { id: name, title: name };
    },
    async deleteAssetsAsync(removed) {
      const ids = new Set(removed.map(({ id }) => id));
      items.splice(0, items.length, ...items.filter(({ id }) => !ids.has(id)));
      return true;
    },
    async getAssetsAsync({ first = 20, after } = {}) {
      const start = after ? items.findIndex(({ id }) => id === after) + 1 : 0;
      const assets = items.slice(start, start + first);
      const hasNextPage = start + first < items.length;
      return { assets, endCursor: assets.at(-1)?.id ?? null, hasNextPage, totalCount: items.length };
    },
  };
}
