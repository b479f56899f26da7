import { expect, it } from 'vitest';

import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import { jsonList, UnreadableEntryError } from './jsonEntry';

const numbers = jsonList<number>('numbers');

it('keeps all of several overlapping changes', async () => {
  await Promise.all([1, 2, 3].map((number) => numbers.change((list) => [...list, number])));
  expect(await numbers.read()).toEqual([1, 2, 3]);
});

it('reports a corrupt value, and leaves it unchanged', async () => {
  storedEntries.set('numbers', '[1,2');
  await expect(numbers.change((list) => [...list, 3])).rejects.toThrow(UnreadableEntryError);
  expect(storedEntries.get('numbers')).toBe('[1,2');
  expect(await numbers.read()).toEqual([]);
  expect(await jsonList('numbers', { unreadableIsEmpty: true }).readStrict()).toEqual([]);
});

it('reuses the parsed value only while the stored text is unchanged', async () => {
  const kept = jsonList<number>('numbers', { keepsParsed: true });
  await kept.change(() => [1]);
  expect(await kept.read()).toBe(await kept.read());
  await numbers.write([2]);
  keyValueFaults.fail = (operation) => operation === 'set';
  await expect(kept.change((list) => [...list, 3])).rejects.toThrow();
  keyValueFaults.fail = null;
  expect(await kept.readStrict()).toEqual([2]);
});

it('changes nothing when the store cannot be read', async () => {
  storedEntries.set('numbers', '[1]');
  keyValueFaults.fail = (operation) => operation === 'get';
  await expect(numbers.change((list) => [...list, 2])).rejects.toThrow();
  keyValueFaults.fail = null;
  expect(await numbers.readStrict()).toEqual([1]);
});
