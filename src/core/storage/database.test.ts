import { expect, it } from 'vitest';

import { sqliteFaults, sqliteFile } from '@/platform/sqlite/index.node';

import { readInPieces, storeDatabase } from './database';

const columns = {
  id: 'TEXT PRIMARY KEY',
  name: 'TEXT NOT NULL',
  note: "TEXT DEFAULT ''",
  rank: 'INTEGER NOT NULL DEFAULT 3',
};
const definition = { things: { columns, indexes: ['CREATE INDEX IF NOT EXISTS by_name ON things (name)'] } };

it('adds missing columns to an old database, and keeps its rows', async () => {
  sqliteFile('old.db').exec(
    "CREATE TABLE things (id TEXT PRIMARY KEY, name TEXT); INSERT INTO things VALUES ('a', 'first')",
  );
  const database = await storeDatabase('old.db', definition).open();
  expect(await database.all('SELECT * FROM things')).toEqual([{ id: 'a', name: 'first', note: '', rank: 3 }]);
});

it('replaces all rows or none', async () => {
  const store = storeDatabase('new.db', definition);
  const row = (id: string) => ({ id, name: id, note: null, rank: 1 });
  await store.replaceAll('things', [row('a'), row('b')]);
  await expect(store.replaceAll('things', [row('c'), row('c')])).rejects.toThrow();
  const database = await store.open();
  expect(await database.all('SELECT id FROM things')).toEqual([{ id: 'a' }, { id: 'b' }]);
});

it('lets no other statement into a running transaction', async () => {
  const database = await storeDatabase('queue.db', definition).open();
  const failing = database.transaction(async (runner) => {
    await runner.run("INSERT INTO things (id, name) VALUES ('a', 'in')");
    await new Promise((resolve) => setTimeout(resolve, 5));
    throw new Error('no');
  });
  const beside = database.run("INSERT INTO things (id, name) VALUES ('b', 'beside')");
  await expect(failing).rejects.toThrow('no');
  await beside;
  expect(await database.all('SELECT id FROM things')).toEqual([{ id: 'b' }]);
});

it('can be opened again after opening has failed', async () => {
  const store = storeDatabase('late.db', definition);
  sqliteFaults.fail = () => true;
  await expect(store.open()).rejects.toThrow();
  sqliteFaults.fail = null;
  await expect(store.open()).resolves.toBeDefined();
});

it('reads thousands of rows in chunks from one consistent snapshot', async () => {
  const store = storeDatabase('many.db', definition);
  const ids = Array.from({ length: 2500 }, (_, index) => String(index));
  await store.replaceAll(
    'things',
    ids.map((id) => ({ id, name: 'same', note: null, rank: 1 })),
  );
  const database = await store.open();
  const query = { columns: ['id'], rest: 'FROM things ORDER BY name' };
  const reading = readInPieces(database, query, [], ({ id }: { id: string }) => id);
  await database.run("DELETE FROM things WHERE id = '0'");
  expect(await reading).toEqual(ids);
});
