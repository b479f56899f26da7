import { expect, it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries, secureFaults } from '@/platform/secureStore/index.node';

import { secureGet, secureReadStrict, secureRemove, secureSet } from './secureStore';

/** Has a surrogate pair where the first part would end. */
const LONG = `${'秘'.repeat(1999)}😀${'秘'.repeat(2100)}`;

it.each([
  ['short', 'token'],
  ['2000 characters', 'x'.repeat(2000)],
  ['longer than an entry', LONG],
  ['looking like a split entry', 'split:v1:abc:2'],
])('stores a secret only in the secure store: %s', async (_, secret) => {
  await secureSet('token', secret);
  expect(await secureGet('token')).toBe(secret);
  expect(storedEntries.size).toBe(0);
  // Throws if the text contains half a surrogate pair.
  for (const entry of secureEntries.values()) encodeURIComponent(entry);
  await secureRemove('token');
  expect(secureEntries.size).toBe(0);
});

it('leaves no parts behind when a long secret is replaced', async () => {
  await secureSet('token', LONG);
  await secureSet('token', LONG + '2');
  expect(secureEntries.size).toBe(4);
  await secureSet('token', 'short');
  expect([...secureEntries]).toEqual([['token', 'short']]);
});

it('never reads a half-written value', async () => {
  await secureSet('token', 'old');
  secureFaults.fail = (operation, key) => operation === 'set' && key.endsWith('.1');
  await secureSet('token', LONG);
  secureFaults.fail = null;
  expect(await secureGet('token')).toBeNull();
  expect(secureEntries.size).toBe(0);
});

it("moves an older version's plain-text secret into the secure store", async () => {
  storedEntries.set('token', 'plain');
  expect(await secureGet('token')).toBe('plain');
  expect(storedEntries.has('token')).toBe(false);
  expect(secureEntries.get('token')).toBe('plain');
});

it("distinguishes a missing secret from one that can't be read", async () => {
  expect(await secureReadStrict('key')).toBeNull();
  await secureSet('key', 'value');
  secureFaults.fail = () => true;
  await expect(secureReadStrict('key')).rejects.toThrow();
  expect(await secureGet('key')).toBeNull();
});
