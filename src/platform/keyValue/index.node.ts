import { check, type StoreFaults } from '../node/faults';
import type { KeyValueStore } from './types';

/** The entries themselves, so that a test can look at what was really stored. */
export const storedEntries = new Map<string, string>();
export const keyValueFaults: StoreFaults = { fail: null };

/** Answers come asynchronously, as on a phone, so that overlapping calls also overlap in tests. */
const turn = () => new Promise<void>((resolve) => setImmediate(resolve));

export const keyValue: KeyValueStore = {
  async get(key) {
    await turn();
    check(keyValueFaults, 'get', key);
    return storedEntries.get(key) ?? null;
  },
  async set(key, value) {
    await turn();
    check(keyValueFaults, 'set', key);
    storedEntries.set(key, String(value));
  },
  async readChunks(key, take) {
    await turn();
    check(keyValueFaults, 'get', key);
    await take(storedEntries.get(key) ?? '');
  },
  async getMany(keys) {
    await turn();
    for (const key of keys) check(keyValueFaults, 'get', key);
    return keys.map((key) => storedEntries.get(key) ?? null);
  },
  async each(keys, take) {
    for (const key of keys) {
      await turn();
      check(keyValueFaults, 'get', key);
      const value = storedEntries.get(key);
      if (value !== undefined) take(value, key);
    }
  },
  async keysWith(text) {
    await turn();
    for (const key of storedEntries.keys()) check(keyValueFaults, 'get', key);
    return [...storedEntries].filter(([, value]) => value.includes(text)).map(([key]) => key);
  },
  async setMany(entries) {
    await turn();
    for (const [key] of entries) check(keyValueFaults, 'set', key);
    for (const [key, value] of entries) storedEntries.set(key, value);
  },
  async remove(key) {
    await turn();
    check(keyValueFaults, 'remove', key);
    storedEntries.delete(key);
  },
  async removeMany(keys) {
    await turn();
    for (const key of keys) check(keyValueFaults, 'remove', key);
    for (const key of keys) storedEntries.delete(key);
  },
  async keys() {
    await turn();
    check(keyValueFaults, 'keys', '');
    return [...storedEntries.keys()];
  },
};
