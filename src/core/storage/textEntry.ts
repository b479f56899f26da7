import { keyValue } from '@/platform/keyValue';

/** A stored text. Its owner declares it once; everybody else imports it. */
export interface TextEntry {
  readonly key: string;
  /** For display: missing or unreadable is the empty text. */
  read(): Promise<string>;
  /** Missing is the empty text; a failed read is an error. */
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

/** Entries of any kind: all of them go, or none. */
export const removeEntries = (...entries: readonly { key: string }[]): Promise<void> =>
  keyValue.removeMany(entries.map(({ key }) => key));
