import { expect, it } from 'vitest';

import { sqliteFaults } from '../sqlite/index.node';
import { sqliteKeyValue } from './sqliteKeyValue';

it('stores, replaces and removes entries, and reads those of an earlier start', async () => {
  await sqliteKeyValue('entries').set('old', '旧');
  const store = sqliteKeyValue('entries');
  const long = '客户'.repeat(2_000_000);

  await Promise.all([
    store.set('a', 'first'),
    store.set('a', long),
    store.set(`it's "b"`, ''),
    store.set('c', '3'),
  ]);
  expect(await store.get('old')).toBe('旧');
  expect((await store.get('a')) === long).toBe(true);
  expect(await store.get(`it's "b"`)).toBe('');

  await store.removeMany(['a', `it's "b"`, 'never there']);
  await store.remove('c');
  expect(await store.get('a')).toBeNull();
  expect(await store.keys()).toEqual(['old']);
});

it('stores entries of many megabytes intact, and finds the entries that contain a text', async () => {
  const store = sqliteKeyValue('long');
  // Has a surrogate pair at each boundary.
  const long = `a${'😀'.repeat(9_000_000)}`;
  await store.set('long', long);
  await store.setMany([
    ['short', '店'],
    ['middle', `${'b'.repeat(5_000_000)}files/x.jpg`],
    ['again', long],
  ]);
  const [middle, again, none, short] = await store.getMany(['middle', 'again', 'none', 'short']);
  expect([middle?.length, none, short]).toEqual([5_000_011, null, '店']);
  expect([again === long, (await store.get('long')) === long]).toEqual([true, true]);
  expect(await store.keysWith('files/')).toEqual(['middle']);
});

it('opens the database again after a failed attempt', async () => {
  const store = sqliteKeyValue('late');
  sqliteFaults.fail = () => true;
  await expect(store.get('a')).rejects.toThrow();
  sqliteFaults.fail = null;
  expect(await store.get('a')).toBeNull();
});
