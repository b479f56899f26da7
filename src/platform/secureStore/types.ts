/** Short secrets in the platform's protected store. Keys use A–Z a–z 0–9 "." "-" "_" only. */
export interface SecureStore {
  /** Returns false on a device without such a store. */
  isAvailable(): Promise<boolean>;
  /**
   * Returns null if there is no entry; rejects if the store can't be read. On a phone, null isn't quite
   * certain: trying to read an entry that the system can't decrypt at the moment deletes it.
   */
  get(key: string, keychain?: string): Promise<string | null>;
  /**
   * Entries with a `keychain` have an encryption key of their own, so that losing the others doesn't affect
   * them.
   */
  set(key: string, value: string, keychain?: string): Promise<void>;
  remove(key: string): Promise<void>;
}

/** Returns the entry's name on platforms without separate keychains. */
export const entryName = (key: string, keychain?: string): string => (keychain ? `${keychain}-${key}` : key);
