import { expect, it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries, secureFaults } from '@/platform/secureStore/index.node';

import { findPiiKey, quietAboutLoss } from './piiKey';

/** Each look for the key is that of a new start. */

const FIRST = 'pii_key_v1';
const SECOND = 'pii_key_copy-pii_key_v1';

const goneFor = (names: readonly string[]) => names.forEach((name) => secureEntries.delete(name));

it('is made once, and found again with either copy', async () => {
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

it('of an earlier version gets its second copy', async () => {
  secureEntries.set(FIRST, 'ab'.repeat(32));
  await findPiiKey();
  goneFor([FIRST]);
  await findPiiKey().catch(() => undefined);
  expect(await findPiiKey()).toEqual(new Uint8Array(32).fill(0xab));
});

it('keeps its second copy from a fault that lasts', async () => {
  const key = await findPiiKey();
  goneFor([FIRST]);
  // What cannot be opened is deleted by reading it.
  secureFaults.fail = (operation, name) => {
    if (operation === 'get') secureEntries.delete(name);
    return operation === 'set';
  };
  for (let start = 0; start < 3; start++) await expect(findPiiKey()).rejects.toThrow();
  secureFaults.fail = null;
  expect(await findPiiKey()).toEqual(key);
});

it('is made anew when both copies are gone, and what that leaves unreadable is told again', async () => {
  const key = await findPiiKey();
  await quietAboutLoss.write('1');
  goneFor([FIRST, SECOND]);
  await expect(findPiiKey()).rejects.toThrow();
  const next = await findPiiKey();
  expect(next).not.toEqual(key);
  expect(await findPiiKey()).toEqual(next);
  expect(storedEntries.has(quietAboutLoss.key)).toBe(false);
});
