import * as SecureStorePackage from 'expo-secure-store';

import type { SecureStore } from './types';

/** Leaves out an option without a value, which the phone would refuse. */
const optionsOf = (keychain?: string) => (keychain ? { keychainService: keychain } : {});

export const secureStore: SecureStore = {
  isAvailable: () => SecureStorePackage.isAvailableAsync(),
  get: (key, keychain) => SecureStorePackage.getItemAsync(key, optionsOf(keychain)),
  set: (key, value, keychain) => SecureStorePackage.setItemAsync(key, value, optionsOf(keychain)),
  remove: (key) => SecureStorePackage.deleteItemAsync(key),
};
