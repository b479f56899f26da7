import Database from 'better-sqlite3';

import type { Engine } from '../engine/Engine';

const FOLDER = '/data/user/0/com.kelvane.crm/files/SQLite';

type Values = Record<string, unknown>;

/**
 * Maximum number of characters in a statement's values or results, which the phone keeps in memory all at once.
 * A single long text is allowed to exceed it.
 */
const MOST_LETTERS = 6_000_000;

function checkSize(values: readonly unknown[]): void {
  const letters = values.map((value) => (typeof value === 'string' ? value.length : 0));
  const sum = letters.reduce((one, other) => one + other, 0);
  if (sum > MOST_LETTERS && Math.max(...letters) < sum / 2)
    throw new Error(`OutOfMemoryError: ${sum} letters in one statement`);
}

class NativeStatement {
  prepared!: Database.Statement;
  private rows: unknown[] = [];

  async runAsync(_database: unknown, plain: Values, blobs: Record<string, Uint8Array>) {
    const byPlace = { ...plain };
    for (const [place, bytes] of Object.entries(blobs)) byPlace[place] = Buffer.from(bytes);
    // Binds integers as such. better-sqlite3 would convert them to floating-point numbers.
    const values = Object.values(byPlace).map((value) =>
      Number.isSafeInteger(value) ? BigInt(value as number) : value,
    );
    checkSize(values);
    if (this.prepared.reader) {
      this.rows = this.prepared.raw().all(values);
      checkSize(this.rows.flat());
      return { lastInsertRowId: 0, changes: 0, firstRowValues: this.rows.shift() ?? [] };
    }
    const { lastInsertRowid, changes } = this.prepared.run(values);
    return { lastInsertRowId: Number(lastInsertRowid), changes, firstRowValues: [] };
  }

  async stepAsync() {
    return this.rows.shift() ?? null;
  }

  async getAllAsync() {
    return this.rows.splice(0);
  }

  async getColumnNamesAsync() {
    return this.prepared.reader ? this.prepared.columns().map(({ name }) => name) : [];
  }

  async finalizeAsync() {}
}

/** Simulates SQLite, in memory. Returns a function that finds a database by its file name. */
export function sqlite(engine: Engine) {
  const databases = new Map<string, Database.Database>();

  function database(fileName: string): Database.Database {
    // The phone's SQLite enforces no foreign keys; this one would unless told.
    if (!databases.has(fileName))
      databases.set(fileName, new Database(':memory:').exec('PRAGMA foreign_keys = OFF'));
    return databases.get(fileName)!;
  }

  class NativeDatabase {
    private readonly file: Database.Database;

    constructor(path: string) {
      this.file = database(path.replace(`${FOLDER}/`, ''));
    }

    async initAsync() {
      // Rolls back the transaction of an app that was ended.
      if (this.file.inTransaction) this.file.exec('ROLLBACK');
    }

    async execAsync(sql: string) {
      this.file.exec(sql);
    }

    async prepareAsync(statement: NativeStatement, sql: string) {
      statement.prepared = this.file.prepare(sql);
    }

    async closeAsync() {}
  }

  engine.expoModule('ExpoSQLite', {
    NativeDatabase,
    NativeStatement,
    defaultDatabaseDirectory: FOLDER,
    ensureDatabasePathExistsAsync: async () => undefined,
  });
  return database;
}

/** Gives access to the app's key-value entries, which are in one of the databases. */
export function entries(database: ReturnType<typeof sqlite>) {
  const storage = database('ExpoSQLiteStorage');
  storage.exec('CREATE TABLE storage (key TEXT PRIMARY KEY NOT NULL, value TEXT)');
  return {
    get: (key: string) =>
      storage.prepare('SELECT value FROM storage WHERE key = ?').pluck().get(key) as string | undefined,
    set: (key: string, value: string) =>
      void storage.prepare('REPLACE INTO storage VALUES (?, ?)').run(key, value),
  };
}
