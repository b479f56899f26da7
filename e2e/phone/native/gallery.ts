import type { Engine } from '../engine/Engine';
import { type Disk, inFolder, nameOf } from './Disk';
import { permission, type Permissions } from './permissions';
import { sizeOf } from './pictures';

const FOLDER = 'file:///storage/emulated/0/DCIM/';

interface Asset {
  id: string;
  uri: string;
  filename: string;
  creationTime: number;
  album?: string;
}

/** Simulates the phone's gallery. Returns its pictures by their ids. */
export function gallery(engine: Engine, disk: Disk, permissions: Permissions): Map<string, Asset> {
  const assets = new Map<string, Asset>();
  const { get, request, demand } = permission(engine, permissions, 'photos');
  let lastId = 0;
  disk.makeFolder(FOLDER);

  async function createAssetAsync(from: string): Promise<Asset> {
    demand();
    const bytes = disk.read(from);
    const filename = nameOf(from);
    const asset = {
      id: String(++lastId),
      uri: inFolder(FOLDER, filename),
      filename,
      creationTime: engine.clock.now,
      ...sizeOf(bytes),
    };
    disk.write(asset.uri, bytes);
    assets.set(asset.id, asset);
    return asset;
  }

  engine.expoModule('ExpoMediaLibrary', {
    MediaType: { photo: 'photo' },
    SortBy: { default: 'default', creationTime: 'creationTime', modificationTime: 'modificationTime' },
    getPermissionsAsync: get,
    requestPermissionsAsync: request,
    createAssetAsync,
    saveToLibraryAsync: async (uri: string) => void (await createAssetAsync(uri)),
    async createAlbumAsync(title: string, id: string) {
      assets.get(id)!.album = title;
      return { id: title, title };
    },
    deleteAssetsAsync: async (ids: string[]) => ids.map((id) => assets.delete(id)).every(Boolean),
    async getAssetsAsync() {
      demand();
      return {
        assets: [...assets.values()].reverse(),
        hasNextPage: false,
        endCursor: '',
        totalCount: assets.size,
      };
    },
  });
  return assets;
}
