import * as SQLite from 'expo-sqlite';

import { queuedDatabase } from './sqliteQueue';
import type { SqliteDatabase, SqlValue } from './types';

export async function openSqlite(fileName: string): Promise<SqliteDatabase> {
  const database = await SQLite.openDatabaseAsync(fileName);
  return queuedDatabase({
    exec: (sql) => database.execAsync(sql),
    run: (sql, values = []) => database.runAsync(sql, values as SqlValue[]),
    all: (sql, values = []) => database.getAllAsync(sql, values as SqlValue[]),
    close: () => database.closeAsync(),
  });
}
