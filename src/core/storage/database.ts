import { withTimeout } from '@/core/lib/async';
import { openSqlite } from '@/platform/sqlite';
import { splitBySize } from '@/platform/sqlite/pieces';
import type { SqliteDatabase, SqlRunner, SqlValue } from '@/platform/sqlite/types';

export interface TableDefinition {
  /** Column name → declaration, in order. Columns that an older file lacks are added when it opens. */
  columns: Record<string, string>;
  /** Further statements that may run at every opening, such as CREATE INDEX IF NOT EXISTS. */
  indexes?: readonly string[];
}

interface StoreDatabase {
  /**
   * Returns the open database, with its tables created and migrated. All callers share one opening; after a
   * failure, the next call tries again.
   */
  open(): Promise<SqliteDatabase>;
  /** Empties the table and writes the rows, all in one transaction. */
  replaceAll(table: string, rows: readonly Record<string, SqlValue>[], verb?: InsertVerb): Promise<void>;
}

type InsertVerb = 'INSERT' | 'INSERT OR REPLACE' | 'INSERT OR IGNORE';

/** Maximum number of values in one statement. SQLite takes at most 32,766. */
const MOST_VALUES = 30_000;

export function storeDatabase(
  fileName: string,
  tables: Record<string, TableDefinition>,
  options: {
    openTimeoutMs?: number;
    timeoutText?: string;
    /** Called when the database's file can't be opened or its tables can't be prepared. */
    noteFailure?: (step: 'file' | 'tables', error: unknown) => void;
    /** Repairs rows of older files. Runs at every opening, after the tables are ready and before other use. */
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

/** Removes what SQLite refuses for an added column: keys, computed defaults, NOT NULL without a default. */
function addable(declaration: string): string {
  return declaration
    .replace(/PRIMARY KEY( AUTOINCREMENT)?|UNIQUE|DEFAULT \([^)]*\(.*\)\)|DEFAULT CURRENT_\w+/gi, '')
    .replace(/NOT NULL(?!.*DEFAULT)/i, '')
    .trim();
}

/** Number of rows that can be read and converted without a noticeable pause. */
const ROWS_A_PIECE = 1000;

/**
 * Reads the rows of a query as they are at one moment. They come in pieces that fit into the phone's memory,
 * with pauses that keep the screen responsive. The query needs a definite order; `rest` begins with FROM.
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
    for (const piece of splitBySize(sizes, ({ bytes }) => bytes, ROWS_A_PIECE)) {
      const query = `SELECT ${columns.join(', ')} ${rest} LIMIT ${piece.length} OFFSET ${items.length}`;
      items.push(...(await runner.all<Row>(query, values)).map(fromRow));
    }
    return items;
  });
}

const lettersOf = (row: Record<string, SqlValue>): number =>
  Object.values(row).reduce<number>((sum, value) => sum + (typeof value === 'string' ? value.length : 0), 0);

/** Inserts rows that all have the first one's columns. `atConflict` is an ON CONFLICT clause. */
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
  for (const part of splitBySize(rows, lettersOf, most)) {
    await runner.run(
      `${verb} INTO ${table} (${columns.join(',')}) VALUES ${part.map(() => one).join(',')} ${atConflict}`,
      part.flatMap((row) => columns.map((column) => row[column] ?? null)),
    );
  }
}
