import { AsyncStorage } from 'expo-sqlite/kv-store';

import type { KeyValueStore } from './keyValue.types';

/** SQLite behind it: unlike the usual Android store it reads entries of many megabytes. */
export const keyValue: KeyValueStore = {
  get: (key) => AsyncStorage.getItem(key),
  set: (key, value) => AsyncStorage.setItem(key, value),
  remove: (key) => AsyncStorage.removeItem(key),
  removeMany: (keys) => AsyncStorage.multiRemove([...keys]),
  keys: () => AsyncStorage.getAllKeys(),
};
