import { check, type StoreFaults } from '../node/faults';
import type { SecureStore } from './types';

export const secureEntries = new Map<string, string>();
export const secureFaults: StoreFaults & { available: boolean } = { available: true, fail: null };

export const secureStore: SecureStore = {
  isAvailable: async () => secureFaults.available,
  async get(key) {
    check(secureFaults, 'get', key);
    return secureEntries.get(key) ?? null;
  },
  async set(key, value) {
    check(secureFaults, 'set', key);
    secureEntries.set(key, value);
  },
  async remove(key) {
    check(secureFaults, 'remove', key);
    secureEntries.delete(key);
  },
};
