import * as SecureStorePackage from 'expo-secure-store';

import type { SecureStore } from './types';

export const secureStore: SecureStore = {
  isAvailable: () => SecureStorePackage.isAvailableAsync(),
  get: (key) => SecureStorePackage.getItemAsync(key),
  set: (key, value) => SecureStorePackage.setItemAsync(key, value),
  remove: (key) => SecureStorePackage.deleteItemAsync(key),
};
