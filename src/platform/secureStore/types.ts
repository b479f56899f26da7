/** Short secrets in the platform's protected store. Keys use A–Z a–z 0–9 "." "-" "_" only. */
export interface SecureStore {
  /** False on a device without such a store. */
  isAvailable(): Promise<boolean>;
  /** Null when there is surely no entry; rejects when the store could not be read. */
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}
