/** Stores texts by key on the device. All operations reject if the storage fails. */
export interface KeyValueStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  /** Reads an entry that may not fit into memory, in consecutive pieces. It must not be written meanwhile. */
  readChunks(key: string, take: (text: string) => Promise<void>): Promise<void>;
  /** Returns the values in the order of the keys. */
  getMany(keys: readonly string[]): Promise<(string | null)[]>;
  /** Passes on the existing entries, a few at a time and in any order, for more than fits into memory. */
  each(keys: readonly string[], take: (value: string, key: string) => void): Promise<void>;
  /** Returns the keys of all values that contain the text. */
  keysWith(text: string): Promise<string[]>;
  /** Stores all entries or none. */
  setMany(entries: readonly (readonly [key: string, value: string])[]): Promise<void>;
  remove(key: string): Promise<void>;
  /** Removes all entries or none. */
  removeMany(keys: readonly string[]): Promise<void>;
  keys(): Promise<string[]>;
}
