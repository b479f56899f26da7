import { objectStore } from './indexedDb.web';
import type { KeyValueStore } from './keyValue.types';

const entries = objectStore('key-value');

export const keyValue: KeyValueStore = {
  get: async (key) => (await entries.get<string>(key)) ?? null,
  set: (key, value) => entries.put(key, String(value)),
  remove: (key) => entries.remove([key]),
  removeMany: (keys) => entries.remove(keys),
  keys: () => entries.keys(),
};
