/** Short secrets in the platform's protected store. Keys use A–Z a–z 0–9 "." "-" "_" only. */
export interface SecureStore {
  /** False on a device without such a store. */
  isAvailable(): Promise<boolean>;
  /**
   * Null when there is no entry; rejects when the store could not be read. On a phone null is not all that sure: an
   * entry that its key store does not open at the moment is deleted by the attempt, and counts as never written.
   */
  get(key: string, keychain?: string): Promise<string | null>;
  /** Entries of a keychain are sealed under a key of their own: what befalls the others leaves them whole. */
  set(key: string, value: string, keychain?: string): Promise<void>;
  remove(key: string): Promise<void>;
}

/** Where a platform has one place for all of them. */
export const entryName = (key: string, keychain?: string): string => (keychain ? `${keychain}-${key}` : key);
