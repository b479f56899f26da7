/** Text values under text keys, kept on the device. Every operation rejects when the store cannot do it. */
export interface KeyValueStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  /** An entry in stretches, one after the other, for what may be more than the memory holds. Nobody writes it meanwhile. */
  stretches(key: string, take: (text: string) => Promise<void>): Promise<void>;
  /** In the order of the keys. */
  getMany(keys: readonly string[]): Promise<(string | null)[]>;
  /** Those that are stored, a few at a time and in no order: for what is more than the memory holds. */
  each(keys: readonly string[], take: (value: string, key: string) => void): Promise<void>;
  /** The keys of all values that contain the text. */
  keysWith(text: string): Promise<string[]>;
  /** All of them are stored, or none. */
  setMany(entries: readonly (readonly [key: string, value: string])[]): Promise<void>;
  remove(key: string): Promise<void>;
  /** All of them go, or none. */
  removeMany(keys: readonly string[]): Promise<void>;
  keys(): Promise<string[]>;
}
