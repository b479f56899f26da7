import { expect, it } from 'vitest';

import { sqliteFaults, sqliteFile } from '../sqlite/index.node';
import { sqliteKeyValue } from './sqliteKeyValue';

it('keeps, replaces and removes entries, also those that an earlier build has stored', async () => {
  const file = sqliteFile('entries');
  file.exec('CREATE TABLE storage (key TEXT PRIMARY KEY NOT NULL, value TEXT)');
  file.exec(`INSERT INTO storage VALUES ('old', '旧')`);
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

it('opens again after an opening that failed', async () => {
  const store = sqliteKeyValue('late');
  sqliteFaults.fail = () => true;
  await expect(store.get('a')).rejects.toThrow();
  sqliteFaults.fail = null;
  expect(await store.get('a')).toBeNull();
});
