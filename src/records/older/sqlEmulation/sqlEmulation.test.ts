import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';

import { WebSQLiteDatabase } from './index';

let database: WebSQLiteDatabase;
beforeEach(() => void (database = new WebSQLiteDatabase()));
afterEach(() => vi.useRealTimers());

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS customers (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL DEFAULT '无名, (新)',
    phone TEXT,
    visits INTEGER,
    rate REAL DEFAULT 1.5,
    note TEXT DEFAULT NULL,
    created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
    UNIQUE (phone),
    CHECK (visits >= 0)
  );
  CREATE INDEX IF NOT EXISTS by_phone ON customers (phone);`;

it('fills in column defaults, including the time of each insert', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-05T01:02:03Z') });
  await database.execAsync(SCHEMA);
  await database.runAsync('INSERT OR IGNORE INTO customers (id) VALUES (?)', 'a');
  vi.setSystemTime(new Date('2026-03-05T01:03:03Z'));
  await new WebSQLiteDatabase().runAsync('INSERT INTO customers (id, visits) VALUES (?, ?)', 'a', 3);
  const row = { id: 'a', name: '无名, (新)', phone: '', visits: 0, rate: 1.5, note: null };
  expect(await database.getAllAsync('SELECT * FROM customers')).toEqual([
    { ...row, created_at: '2026-03-05 01:02:03' },
    { ...row, visits: 3, created_at: '2026-03-05 01:03:03' },
  ]);
});

it.each([
  "O'Neil",
  "'); DELETE FROM customers",
  "x' WHERE id = 'b",
  'a AND b, c ? (d',
  'NULL',
  '138',
  "datetime('now')",
  '50%_',
])('never reads the bound text %s as SQL', async (text) => {
  await database.execAsync(SCHEMA);
  await database.runAsync("INSERT INTO customers (id, name) VALUES ('b', 'keep?')");
  await database.runAsync('INSERT INTO customers (id, name, phone) VALUES (?, ?, ?)', 'a', text, null);
  await database.runAsync('UPDATE customers SET name = ?, note = ? WHERE name = ?', text, text, text);
  expect(await database.getAllAsync('SELECT id, note AS n FROM customers WHERE name = ?', text)).toEqual([
    { id: 'a', n: text },
  ]);
  await database.runAsync('DELETE FROM customers WHERE name = ? AND phone IS NULL', text);
  expect(await database.getAllAsync('SELECT id, name FROM customers')).toEqual([{ id: 'b', name: 'keep?' }]);
});

it('finds, orders and limits rows', async () => {
  const rows = [
    { id: 1, name: 'Anna', phone: '13800000001', status: 'active', visits: 2, at: '2026-01-03' },
    { id: 2, name: 'Bo', phone: '13900000002', status: 'active', visits: '10', at: '2026-01-01' },
    { id: 3, name: 'cara', phone: '13800000003', status: 'active', visits: null, at: '2026-01-02' },
    { id: 4, name: 'Dan', phone: '13800000004', status: 'gone', at: '2026-01-04' },
  ];
  await database.setTableData('people', rows);
  const ids = async (rest: string, ...parameters: unknown[]) =>
    (await database.getAllAsync(`SELECT id FROM people ${rest}`, ...parameters)).map(({ id }) => id);

  expect(await ids("WHERE status = 'active' AND phone LIKE '138%' ORDER BY at DESC, id LIMIT ?", 5)).toEqual([
    1, 3,
  ]);
  for (const [where, expected] of [
    ["name LIKE '_A_a'", [3]],
    ["name LIKE ''", [1, 2, 3, 4]],
    ["at LIKE '2026-01-%'", [1, 2, 3, 4]],
    ["at LIKE '2026.01/%'", []],
    ['visits IS NULL', [3, 4]],
    ['visits IS NOT NULL', [1, 2]],
    ['visits = 10', [2]],
    ['visits IN (2, 10)', [1]],
    ['visits > 1', [1, 2]],
    ['visits != NULL', [1, 2]],
    ["at <= '2026-01-02'", [2, 3]],
    ["status = 'active' OR status = 'gone'", []],
    ['exists (nothing)', [1, 2, 3, 4]],
  ] as const) {
    expect(await ids(`WHERE ${where}`), where).toEqual(expected);
  }
  expect(await ids('order by name limit many')).toEqual([1, 2, 4, 3]);
  expect(await database.getFirstAsync('SELECT name FROM people WHERE id = 9')).toBeUndefined();
  expect(await database.getAllAsync('PRAGMA user_version')).toEqual([]);
});

it('keeps the first schema of a table, adds columns and drops tables', async () => {
  const config = 'CREATE TABLE IF NOT EXISTS server_config (id INTEGER PRIMARY KEY CHECK (id = 1), url TEXT)';
  for (const script of [config, config.replace('url', 'address')]) {
    await database.execAsync(`${script}; INSERT OR IGNORE INTO server_config (id) VALUES (1);`);
  }
  await database.execAsync(
    "ALTER TABLE server_config ADD COLUMN n INTEGER DEFAULT 0; ALTER TABLE server_config ADD COLUMN mode TEXT DEFAULT 'off'",
  );
  await database.runAsync('INSERT INTO server_config (id) VALUES (1)');
  expect(await database.getTableData('server_config')).toEqual([
    { id: 1, url: '' },
    { id: 1, url: '' },
    { id: 1, url: '', n: '0', mode: 'off' },
  ]);
  await database.execAsync('DROP TABLE IF EXISTS server_config');
  expect([...storedEntries]).toEqual([['sqlitedb:_schemas', '{}']]);
});
