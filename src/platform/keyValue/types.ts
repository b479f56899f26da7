/** Text values under text keys, kept on the device. Every operation rejects when the store cannot do it. */
export interface KeyValueStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  /** In the order of the keys. */
  getMany(keys: readonly string[]): Promise<(string | null)[]>;
  /** All of them are stored, or none. */
  setMany(entries: readonly (readonly [key: string, value: string])[]): Promise<void>;
  remove(key: string): Promise<void>;
  /** All of them go, or none. */
  removeMany(keys: readonly string[]): Promise<void>;
  keys(): Promise<string[]>;
}
