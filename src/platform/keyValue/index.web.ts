import { randomBytes, toHex } from '../crypto';
import { objectStore } from '../web/indexedDb.web';
import type { KeyValueStore } from './types';

/**
 * Texts beyond this many characters are stored as files: a page gets a file without its content, while a text of some
 * megabytes holds it up each time. Long texts are JSON, which comes back from a file exactly as it went in.
 */
const LONG = 1_000_000;

const entries = objectStore('key-value');

/** The long text read or written last. Every write, in any tab, gives the file a new name. */
let last: { name: string; text: string } | null = null;

export const keyValue: KeyValueStore = {
  async get(key) {
    const stored = (await entries.get<string | File>(key)) ?? null;
    if (!(stored instanceof File)) return stored;
    if (stored.name !== last?.name) last = { name: stored.name, text: await stored.text() };
    return last.text;
  },
  async set(key, value) {
    const text = String(value);
    if (text.length < LONG) return entries.put(key, text);
    const name = toHex(randomBytes(16));
    await entries.put(key, new File([text], name));
    last = { name, text };
  },
  remove: (key) => entries.remove([key]),
  removeMany: (keys) => entries.remove(keys),
  keys: () => entries.keys(),
};
