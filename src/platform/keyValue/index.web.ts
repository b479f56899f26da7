import { objectStore } from '../web/indexedDb.web';
import { requestPersistentStorage } from '../web/lastingStorage.web';
import type { KeyValueStore } from './types';

/**
 * Longer texts are stored as files: a page gets a file without its content, while a text of several megabytes
 * blocks it each time. Long texts are JSON, which a file returns unchanged.
 */
const LONG = 1_000_000;

const entries = objectStore('key-value');

/**
 * Caches the long text that was read or written last. It is valid as long as the file's name is the same, since
 * every write, in any tab, gives the file a new name.
 */
let last: { name: string; text: string } | null = null;

async function textOf(stored: string | File | undefined): Promise<string | null> {
  if (!(stored instanceof File)) return stored ?? null;
  if (stored.name !== last?.name) last = { name: stored.name, text: await stored.text() };
  return last.text;
}

/** Matches lists of objects, which are records such as customers, photos and pending saves, not settings. */
const LIST_OF_RECORDS = /^\[\{/;

function storedForm(text: string): string | File {
  if (LIST_OF_RECORDS.test(text)) requestPersistentStorage();
  return text.length < LONG ? text : new File([text], crypto.randomUUID());
}

const READ_AT_ONCE = 20;

async function each(keys: readonly string[], take: (value: string, key: string) => void): Promise<void> {
  for (let start = 0; start < keys.length; start += READ_AT_ONCE) {
    const part = keys.slice(start, start + READ_AT_ONCE);
    for (const [index, stored] of (await entries.getMany<string | File>(part)).entries()) {
      const text = stored instanceof File ? await stored.text() : stored;
      if (text !== undefined) take(text, part[index]!);
    }
  }
}

export const keyValue: KeyValueStore = {
  get: async (key) => textOf(await entries.get<string | File>(key)),
  async set(key, value) {
    const text = String(value);
    const stored = storedForm(text);
    await entries.put(key, stored);
    if (stored instanceof File) last = { name: stored.name, text };
  },
  readChunks: async (key, take) => take((await textOf(await entries.get<string | File>(key))) ?? ''),
  getMany: async (keys) => Promise.all((await entries.getMany<string | File>(keys)).map(textOf)),
  each,
  async keysWith(text) {
    const found: string[] = [];
    await each(await entries.keys(), (value, key) => void (value.includes(text) && found.push(key)));
    return found;
  },
  setMany: (given) => entries.putMany(given.map(([key, text]) => [key, storedForm(text)])),
  remove: (key) => entries.remove([key]),
  removeMany: (keys) => entries.remove(keys),
  keys: () => entries.keys(),
};
