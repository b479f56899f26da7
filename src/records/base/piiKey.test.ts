import { expect, it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries, secureFaults } from '@/platform/secureStore/index.node';

import { findPiiKey, quietAboutLoss } from './piiKey';

/** Each call of `findPiiKey` stands for a new start of the app. */

const FIRST = 'pii_key_v1';
const SECOND = 'pii_key_copy-pii_key_v1';

const goneFor = (names: readonly string[]) => names.forEach((name) => secureEntries.delete(name));

it('creates the encryption key once and recovers it from either copy', async () => {
  const key = await findPiiKey();
  expect(await findPiiKey()).toEqual(key);
  for (let time = 0; time < 2; time++) {
    goneFor([FIRST]);
    await expect(findPiiKey()).rejects.toThrow('下次启动');
    expect(await findPiiKey()).toEqual(key);
  }
  goneFor([SECOND]);
  expect(await findPiiKey()).toEqual(key);
});

it('makes a second copy of a key from an earlier version', async () => {
  secureEntries.set(FIRST, 'ab'.repeat(32));
  await findPiiKey();
  goneFor([FIRST]);
  await findPiiKey().catch(() => undefined);
  expect(await findPiiKey()).toEqual(new Uint8Array(32).fill(0xab));
});

it('keeps the second copy of the key while secure storage keeps failing', async () => {
  const key = await findPiiKey();
  goneFor([FIRST]);
  // Reading a secret that can't be opened deletes it.
  secureFaults.fail = (operation, name) => {
    if (operation === 'get') secureEntries.delete(name);
    return operation === 'set';
  };
  for (let start = 0; start < 3; start++) await expect(findPiiKey()).rejects.toThrow();
  secureFaults.fail = null;
  expect(await findPiiKey()).toEqual(key);
});

it('creates a new key when both copies are lost and re-enables the data loss warning', async () => {
  const key = await findPiiKey();
  await quietAboutLoss.write('1');
  goneFor([FIRST, SECOND]);
  await expect(findPiiKey()).rejects.toThrow();
  const next = await findPiiKey();
  expect(next).not.toEqual(key);
  expect(await findPiiKey()).toEqual(next);
  expect(storedEntries.has(quietAboutLoss.key)).toBe(false);
});
