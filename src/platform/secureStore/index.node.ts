import { check, type StoreFaults } from '../node/faults';
import { entryName, type SecureStore } from './types';

export const secureEntries = new Map<string, string>();
export const secureFaults: StoreFaults & { available: boolean } = { available: true, fail: null };

export const secureStore: SecureStore = {
  isAvailable: async () => secureFaults.available,
  async get(key, keychain) {
    const name = entryName(key, keychain);
    check(secureFaults, 'get', name);
    return secureEntries.get(name) ?? null;
  },
  async set(key, value, keychain) {
    const name = entryName(key, keychain);
    check(secureFaults, 'set', name);
    secureEntries.set(name, value);
  },
  async remove(key) {
    check(secureFaults, 'remove', key);
    secureEntries.delete(key);
  },
};
