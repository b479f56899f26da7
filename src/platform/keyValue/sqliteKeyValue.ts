import { openSqlite } from '../sqlite';
import type { SqliteDatabase } from '../sqlite/types';
import type { KeyValueStore } from './types';

const TABLE = 'CREATE TABLE IF NOT EXISTS storage (key TEXT PRIMARY KEY NOT NULL, value TEXT)';

/** Entries in an SQLite file, all on one connection: with a second one either finds the file locked at times. */
export function sqliteKeyValue(fileName: string): KeyValueStore {
  let opening: Promise<SqliteDatabase> | null = null;

  async function open(): Promise<SqliteDatabase> {
    const database = await openSqlite(fileName);
    await database.exec(TABLE);
    return database;
  }

  /** A failed opening is tried again next time. */
  function opened(): Promise<SqliteDatabase> {
    opening ??= open().catch((error: unknown) => {
      opening = null;
      throw error;
    });
    return opening;
  }

  return {
    async get(key) {
      const database = await opened();
      const rows = await database.all<{ value: string }>('SELECT value FROM storage WHERE key = ?', [key]);
      return rows[0]?.value ?? null;
    },
    async set(key, value) {
      const database = await opened();
      await database.run('INSERT OR REPLACE INTO storage (key, value) VALUES (?, ?)', [key, value]);
    },
    async remove(key) {
      const database = await opened();
      await database.run('DELETE FROM storage WHERE key = ?', [key]);
    },
    async removeMany(keys) {
      const database = await opened();
      const among = 'IN (SELECT value FROM json_each(?))';
      await database.run(`DELETE FROM storage WHERE key ${among}`, [JSON.stringify(keys)]);
    },
    async keys() {
      const database = await opened();
      const rows = await database.all<{ key: string }>('SELECT key FROM storage');
      return rows.map(({ key }) => key);
    },
  };
}
