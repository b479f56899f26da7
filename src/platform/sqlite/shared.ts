import * as SQLite from 'expo-sqlite';

import { queuedDatabase } from './sqliteQueue';
import type { SqliteDatabase, SqlValue } from './types';

/** `onChange` is called after each statement that has written rows. */
export async function openSqlite(fileName: string, onChange?: () => void): Promise<SqliteDatabase> {
  const database = await SQLite.openDatabaseAsync(fileName);
  return queuedDatabase({
    exec: (sql) => database.execAsync(sql),
    async run(sql, values = []) {
      const result = await database.runAsync(sql, values as SqlValue[]);
      if (result.changes > 0) onChange?.();
      return result;
    },
    all: (sql, values = []) => database.getAllAsync(sql, values as SqlValue[]),
    close: () => database.closeAsync(),
  });
}
