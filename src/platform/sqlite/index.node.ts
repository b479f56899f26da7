import Database from 'better-sqlite3';

import { queuedDatabase } from './sqliteQueue';
import type { SqliteDatabase, SqlRunner, SqlValue } from './types';

/** The databases of this process by file name. A database that is closed and opened again has the same rows. */
export const sqliteFiles = new Map<string, Database.Database>();

/** Gives a test direct access to a database, to prepare an old one or to check what was stored. */
export function sqliteFile(fileName: string): Database.Database {
  let file = sqliteFiles.get(fileName);
  if (!file) {
    file = new Database(':memory:');
    // Off on the phone, but on by default here.
    file.pragma('foreign_keys = OFF');
    sqliteFiles.set(fileName, file);
  }
  return file;
}

export const sqliteFaults: { fail: ((sql: string) => boolean) | null } = { fail: null };

export function forgetSqliteFiles(): void {
  for (const file of sqliteFiles.values()) file.close();
  sqliteFiles.clear();
}

export async function openSqlite(fileName: string): Promise<SqliteDatabase> {
  let opened = sqliteFile(fileName);
  const schema: string[] = [];
  const guard = (sql: string) => {
    if (sqliteFaults.fail?.(sql)) throw new Error(`sqlite failure: ${sql.slice(0, 60)}`);
  };

  /** The app opens a database once per process, so the new file of each further test gets its tables here. */
  function file(): Database.Database {
    const present = sqliteFile(fileName);
    if (present !== opened) {
      opened = present;
      for (const statement of schema) present.exec(statement);
    }
    return present;
  }

  const connection: SqlRunner & { close(): Promise<void> } = {
    async exec(sql) {
      guard(sql);
      file().exec(sql);
      if (/^\s*(CREATE|ALTER)\b/i.test(sql)) schema.push(sql);
    },
    async run(sql, values = []) {
      guard(sql);
      return {
        changes: file()
          .prepare(sql)
          .run(...(values as SqlValue[])).changes,
      };
    },
    async all<Row>(sql: string, values: readonly SqlValue[] = []) {
      guard(sql);
      return file()
        .prepare(sql)
        .all(...values) as Row[];
    },
    close: async () => undefined,
  };
  return queuedDatabase(connection);
}
