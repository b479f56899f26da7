import * as SecureStorePackage from 'expo-secure-store';

import type { SecureStore } from './types';

/** The phone takes no option that is there without a value. */
const optionsOf = (keychain?: string) => (keychain ? { keychainService: keychain } : {});

export const secureStore: SecureStore = {
  isAvailable: () => SecureStorePackage.isAvailableAsync(),
  get: (key, keychain) => SecureStorePackage.getItemAsync(key, optionsOf(keychain)),
  set: (key, value, keychain) => SecureStorePackage.setItemAsync(key, value, optionsOf(keychain)),
  remove: (key) => SecureStorePackage.deleteItemAsync(key),
};
