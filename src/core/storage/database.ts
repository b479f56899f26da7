import { withTimeout } from '@/core/lib/async';
import { openSqlite } from '@/platform/sqlite';
import { inPieces } from '@/platform/sqlite/pieces';
import type { SqliteDatabase, SqlRunner, SqlValue } from '@/platform/sqlite/types';

export interface TableDefinition {
  /** Column name → declaration, in order. Columns that an older file lacks are added when it opens. */
  columns: Record<string, string>;
  /** Further statements that may run at every opening, such as CREATE INDEX IF NOT EXISTS. */
  indexes?: readonly string[];
}

interface StoreDatabase {
  /** The open database: one shared opening, tables made and migrated. A failed opening is tried again next time. */
  open(): Promise<SqliteDatabase>;
  /** Empties the table and writes the rows, all in one transaction. */
  replaceAll(table: string, rows: readonly Record<string, SqlValue>[], verb?: InsertVerb): Promise<void>;
}

type InsertVerb = 'INSERT' | 'INSERT OR REPLACE' | 'INSERT OR IGNORE';

/** SQLite takes at most 32,766 values in one statement. */
const MOST_VALUES = 30_000;

export function storeDatabase(
  fileName: string,
  tables: Record<string, TableDefinition>,
  options: {
    openTimeoutMs?: number;
    timeoutText?: string;
    /** Hears why the database is not ready: its file did not open, or its tables were not made. */
    noteFailure?: (step: 'file' | 'tables', error: unknown) => void;
    /** For rows of older files: runs at every opening, once the tables are ready and before anybody uses them. */
    mendRows?: (database: SqliteDatabase) => Promise<void>;
  } = {},
): StoreDatabase {
  const {
    openTimeoutMs = 10_000,
    timeoutText = `数据库打开超时：${fileName}`,
    noteFailure,
    mendRows,
  } = options;
  let opening: Promise<SqliteDatabase> | null = null;

  function open(): Promise<SqliteDatabase> {
    if (opening) return opening;
    const mine = withTimeout(openAndMigrate(), openTimeoutMs, timeoutText);
    mine.catch(() => {
      if (opening === mine) opening = null;
    });
    opening = mine;
    return mine;
  }

  async function openAndMigrate(): Promise<SqliteDatabase> {
    const noting = (step: 'file' | 'tables') => (error: unknown) => {
      noteFailure?.(step, error);
      throw error;
    };
    const database = await openSqlite(fileName).catch(noting('file'));
    for (const [table, definition] of Object.entries(tables)) {
      await prepareTable(database, table, definition).catch(noting('tables'));
    }
    await mendRows?.(database);
    return database;
  }

  return {
    open,
    async replaceAll(table, rows, verb) {
      const database = await open();
      await database.transaction(async (runner) => {
        await runner.run(`DELETE FROM ${table}`);
        await insertRows(runner, table, rows, verb);
      });
    },
  };
}

async function prepareTable(
  database: SqliteDatabase,
  table: string,
  definition: TableDefinition,
): Promise<void> {
  const { columns, indexes = [] } = definition;
  const declared = Object.entries(columns).map(([name, declaration]) => `${name} ${declaration}`);
  await database.exec(`CREATE TABLE IF NOT EXISTS ${table} (${declared.join(', ')})`);
  const present = new Set(
    (await database.all<{ name: string }>(`PRAGMA table_info(${table})`)).map((column) =>
      column.name.toLowerCase(),
    ),
  );
  for (const [name, declaration] of Object.entries(columns)) {
    if (!present.has(name.toLowerCase())) {
      await database.exec(`ALTER TABLE ${table} ADD COLUMN ${name} ${addable(declaration)}`);
    }
  }
  for (const index of indexes) await database.exec(index);
}

/** SQLite adds a column only with a constant default, never a key or one that must be filled. */
function addable(declaration: string): string {
  return declaration
    .replace(/PRIMARY KEY( AUTOINCREMENT)?|UNIQUE|DEFAULT \([^)]*\(.*\)\)|DEFAULT CURRENT_\w+/gi, '')
    .replace(/NOT NULL(?!.*DEFAULT)/i, '')
    .trim();
}

/** So many rows arrive and are taken over before a finger feels it. */
const ROWS_A_PIECE = 1000;

/**
 * The rows of a query with a firm order, as they are at one moment. They come in pieces that the phone's memory holds, and
 * between two the screen has its turn. `rest` begins with FROM.
 */
export function readInPieces<Row, Item>(
  database: SqliteDatabase,
  { columns, rest }: { columns: readonly string[]; rest: string },
  values: readonly SqlValue[],
  fromRow: (row: Row) => Item,
): Promise<Item[]> {
  const size = columns.map((column) => `ifnull(octet_length(${column}), 0)`).join(' + ');
  return database.transaction(async (runner) => {
    const sizes = await runner.all<{ bytes: number }>(`SELECT ${size} AS bytes ${rest}`, values);
    const items: Item[] = [];
    for (const piece of inPieces(sizes, ({ bytes }) => bytes, ROWS_A_PIECE)) {
      const query = `SELECT ${columns.join(', ')} ${rest} LIMIT ${piece.length} OFFSET ${items.length}`;
      items.push(...(await runner.all<Row>(query, values)).map(fromRow));
    }
    return items;
  });
}

const lettersOf = (row: Record<string, SqlValue>): number =>
  Object.values(row).reduce<number>((sum, value) => sum + (typeof value === 'string' ? value.length : 0), 0);

/** Inserts rows that all have the columns of the first one, many to a statement; `atConflict` is a clause of its own. */
export async function insertRows(
  runner: SqlRunner,
  table: string,
  rows: readonly Record<string, SqlValue>[],
  verb: InsertVerb = 'INSERT',
  atConflict = '',
): Promise<void> {
  const columns = Object.keys(rows[0] ?? {});
  if (columns.length === 0) return;
  const one = `(${columns.map(() => '?').join(',')})`;
  const most = Math.max(1, Math.floor(MOST_VALUES / columns.length));
  for (const part of inPieces(rows, lettersOf, most)) {
    await runner.run(
      `${verb} INTO ${table} (${columns.join(',')}) VALUES ${part.map(() => one).join(',')} ${atConflict}`,
      part.flatMap((row) => columns.map((column) => row[column] ?? null)),
    );
  }
}
