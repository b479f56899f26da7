import { openSqlite } from '../sqlite';
import type { SqliteDatabase } from '../sqlite/types';
import type { KeyValueStore } from './types';

const TABLE = 'CREATE TABLE IF NOT EXISTS storage (key TEXT PRIMARY KEY NOT NULL, value TEXT)';

const AMONG = 'IN (SELECT value FROM json_each(?))';
/** Two values each: well below what one statement takes. */
const ENTRIES_AT_ONCE = 500;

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
    async getMany(keys) {
      const database = await opened();
      const rows = await database.all<{ key: string; value: string }>(
        `SELECT key, value FROM storage WHERE key ${AMONG}`,
        [JSON.stringify(keys)],
      );
      const values = new Map(rows.map(({ key, value }) => [key, value]));
      return keys.map((key) => values.get(key) ?? null);
    },
    async setMany(entries) {
      const database = await opened();
      await database.transaction(async (runner) => {
        for (let start = 0; start < entries.length; start += ENTRIES_AT_ONCE) {
          const part = entries.slice(start, start + ENTRIES_AT_ONCE);
          const places = part.map(() => '(?, ?)').join(',');
          await runner.run(`INSERT OR REPLACE INTO storage (key, value) VALUES ${places}`, part.flat());
        }
      });
    },
    async remove(key) {
      const database = await opened();
      await database.run('DELETE FROM storage WHERE key = ?', [key]);
    },
    async removeMany(keys) {
      const database = await opened();
      await database.run(`DELETE FROM storage WHERE key ${AMONG}`, [JSON.stringify(keys)]);
    },
    async keys() {
      const database = await opened();
      const rows = await database.all<{ key: string }>('SELECT key FROM storage');
      return rows.map(({ key }) => key);
    },
  };
}
