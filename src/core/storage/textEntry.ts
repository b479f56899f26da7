import { keyValue } from '@/platform/keyValue';

/** A stored text. The module that owns the key declares it once; others import it. */
export interface TextEntry {
  readonly key: string;
  /** Reads for display: returns an empty string if the text is missing or unreadable. */
  read(): Promise<string>;
  /** Returns an empty string if the text is missing; rejects if the read fails. */
  readStrict(): Promise<string>;
  write(text: string): Promise<void>;
  remove(): Promise<void>;
}

export function textEntry(key: string): TextEntry {
  const readStrict = async () => (await keyValue.get(key)) ?? '';
  return {
    key,
    readStrict,
    read: () => readStrict().catch(() => ''),
    write: (text) => keyValue.set(key, text),
    remove: () => keyValue.remove(key),
  };
}

/** Removes entries of any kind: all of them, or none if that fails. */
export const removeEntries = (...entries: readonly { key: string }[]): Promise<void> =>
  keyValue.removeMany(entries.map(({ key }) => key));
