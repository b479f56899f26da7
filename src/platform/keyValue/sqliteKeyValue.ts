import { openSqlite } from '../sqlite';
import { LETTERS_AT_ONCE, splitBySize } from '../sqlite/pieces';
import type { SqliteDatabase, SqlRunner } from '../sqlite/types';
import type { KeyValueStore } from './types';

const TABLE = 'CREATE TABLE IF NOT EXISTS storage (key TEXT PRIMARY KEY NOT NULL, value TEXT)';

const AMONG = 'IN (SELECT value FROM json_each(?))';
const PUT = 'INSERT OR REPLACE INTO storage (key, value) VALUES';
/** Each has two values, so this is well below the limit of a statement. */
const ENTRIES_AT_ONCE = 500;

/**
 * Maximum length of an entry that is read or written at once. It is higher for a single entry, because each
 * further piece costs as much time as the whole entry: a list of thousands of customers still fits.
 */
const LETTERS_OF_ONE = 4 * LETTERS_AT_ONCE;

async function eachChunk(
  runner: SqlRunner,
  key: string,
  most: number,
  take: (text: string) => unknown,
): Promise<void> {
  for (let start = 1; ; start += most) {
    const [row] = await runner.all<{ text: string }>(
      'SELECT substr(value, ?, ?) AS text FROM storage WHERE key = ?',
      [start, most, key],
    );
    const text = row?.text ?? '';
    await take(text);
    if (text.length < most) return;
  }
}

/** Reads an entry of many megabytes in pieces. */
async function readLong(runner: SqlRunner, key: string, most: number): Promise<string> {
  const chunks: string[] = [];
  await eachChunk(runner, key, most, (text) => chunks.push(text));
  return chunks.join('');
}

async function putLong(runner: SqlRunner, key: string, value: string): Promise<void> {
  await runner.run(`${PUT} (?, '')`, [key]);
  for (let start = 0; start < value.length;) {
    let end = start + LETTERS_OF_ONE;
    // Don't split a surrogate pair.
    if (/[\uD800-\uDBFF]/.test(value.charAt(end - 1))) end--;
    await runner.run('UPDATE storage SET value = value || ? WHERE key = ?', [value.slice(start, end), key]);
    start = end;
  }
}

/** Stores entries in an SQLite file, on a single connection: a second one would sometimes find it locked. */
export function sqliteKeyValue(fileName: string): KeyValueStore {
  let opening: Promise<SqliteDatabase> | null = null;

  async function open(): Promise<SqliteDatabase> {
    const database = await openSqlite(fileName);
    await database.exec(TABLE);
    return database;
  }

  /** Opens the database once. After a failure, the next call tries again. */
  function opened(): Promise<SqliteDatabase> {
    opening ??= open().catch((error: unknown) => {
      opening = null;
      throw error;
    });
    return opening;
  }

  async function get(key: string, most = LETTERS_OF_ONE): Promise<string | null> {
    const database = await opened();
    const [row] = await database.all<{ value: string | null; isLong: number }>(
      `SELECT octet_length(value) > ${most} AS isLong, iif(octet_length(value) > ${most}, NULL, value) AS value
       FROM storage WHERE key = ?`,
      [key],
    );
    if (row?.isLong) return database.transaction((runner) => readLong(runner, key, most));
    return row?.value ?? null;
  }

  /** Returns the stored keys, in groups whose values can be read at once. */
  async function keysInPieces(condition = '', values: string[] = []): Promise<string[][]> {
    const sizes = await (
      await opened()
    ).all<{ key: string; bytes: number }>(
      `SELECT key, octet_length(value) AS bytes FROM storage ${condition}`,
      values,
    );
    return splitBySize(sizes, ({ bytes }) => bytes).map((piece) => piece.map(({ key }) => key));
  }

  async function each(keys: readonly string[], take: (value: string, key: string) => void): Promise<void> {
    const database = await opened();
    for (const piece of await keysInPieces(`WHERE key ${AMONG}`, [JSON.stringify(keys)])) {
      if (piece.length === 1) {
        const value = await get(piece[0]!, LETTERS_AT_ONCE);
        if (value !== null) take(value, piece[0]!);
        continue;
      }
      const rows = await database.all<{ key: string; value: string }>(
        `SELECT key, value FROM storage WHERE key ${AMONG}`,
        [JSON.stringify(piece)],
      );
      for (const { key, value } of rows) take(value, key);
    }
  }

  return {
    get: (key) => get(key),
    async set(key, value) {
      const database = await opened();
      if (value.length > LETTERS_OF_ONE) await database.transaction((runner) => putLong(runner, key, value));
      else await database.run(`${PUT} (?, ?)`, [key, value]);
    },
    readChunks: async (key, take) => eachChunk(await opened(), key, LETTERS_OF_ONE, take),
    async getMany(keys) {
      const values = new Map<string, string>();
      await each(keys, (value, key) => void values.set(key, value));
      return keys.map((key) => values.get(key) ?? null);
    },
    each,
    async keysWith(text) {
      const database = await opened();
      const found: string[] = [];
      // Searches in pieces, so that other calls don't have to wait until the end.
      for (const piece of await keysInPieces()) {
        const rows = await database.all<{ key: string }>(
          `SELECT key FROM storage WHERE key ${AMONG} AND instr(value, ?)`,
          [JSON.stringify(piece), text],
        );
        found.push(...rows.map(({ key }) => key));
      }
      return found;
    },
    async setMany(entries) {
      const database = await opened();
      await database.transaction(async (runner) => {
        for (const part of splitBySize(entries, ([, value]) => value.length, ENTRIES_AT_ONCE)) {
          const [key, value] = part[0]!;
          if (value.length > LETTERS_OF_ONE) await putLong(runner, key, value);
          else await runner.run(`${PUT} ${part.map(() => '(?, ?)').join(',')}`, part.flat());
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
