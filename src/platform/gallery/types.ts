export interface GalleryAccess {
  /** "granted", "denied" or "undetermined". */
  status: string;
  granted: boolean;
  canAskAgain: boolean;
  expires: string | number;
}

export interface GalleryItem {
  id: string;
  uri: string;
  filename: string;
}

export interface GalleryPage {
  assets: GalleryItem[];
  endCursor: string | null;
  hasNextPage: boolean;
  totalCount: number;
}

/** The phone's photo gallery. Everything except the two permission functions needs the permission. */
export interface Gallery {
  getPermissionsAsync(): Promise<GalleryAccess>;
  requestPermissionsAsync(): Promise<GalleryAccess>;
  /** Copies a picture into the gallery. */
  createAssetAsync(uri: string): Promise<GalleryItem>;
  saveToLibraryAsync(uri: string): Promise<void>;
  /** Adds an item to the album of that name. Moves it unless `copy` is set. */
  createAlbumAsync(name: string, item: GalleryItem, copy: boolean): Promise<unknown>;
  deleteAssetsAsync(items: GalleryItem[]): Promise<boolean>;
  getAssetsAsync(options?: { first?: number; after?: string }): Promise<GalleryPage>;
}
