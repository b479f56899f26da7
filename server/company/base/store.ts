import Sqlite from 'better-sqlite3';

/** Part of a WHERE clause with its values, so that conditions can be put together without mixing them up. */
export interface Condition {
  sql: string;
  values: unknown[];
}

export const where = (sql: string, ...values: unknown[]): Condition => ({ sql, values });

/** Joins conditions with AND. Missing ones, as in `query.status && where(…)`, are left out. */
export function allOf(...conditions: (Condition | null | undefined | false | '')[]): Condition {
  const present = conditions.filter((condition) => !!condition);
  if (!present.length) return where('1');
  return {
    sql: present.map(({ sql }) => `(${sql})`).join(' AND '),
    values: present.flatMap(({ values }) => values),
  };
}

/** Joins conditions with OR. */
export const anyOf = (...conditions: Condition[]): Condition => ({
  sql: conditions.map(({ sql }) => `(${sql})`).join(' OR '),
  values: conditions.flatMap(({ values }) => values),
});

/** Matches any value of a list. It may be of any length, since SQLite unpacks it from one JSON value. */
export const oneOf = (column: string, values: readonly (string | number)[]): Condition =>
  where(`${column} IN (SELECT value FROM json_each(?))`, JSON.stringify(values));

/** Matches a text anywhere in a column, ignoring case. `%` and `_` have no special meaning. */
export const contains = (column: string, text: string): Condition =>
  where(`${column} LIKE ? ESCAPE '\\'`, `%${text.replace(/[\\%_]/g, '\\$&')}%`);

const bindable = (value: unknown) => {
  if (value === undefined) return null;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value !== null && typeof value === 'object' && !Buffer.isBuffer(value)) return JSON.stringify(value);
  return value;
};

/**
 * The database. Values are bound as JavaScript has them: booleans become 0 and 1, lists and objects JSON text,
 * `undefined` NULL. Names of tables and columns come from code, never from a request.
 */
export class Store {
  readonly sqlite: Sqlite.Database;
  private readonly statements = new Map<string, Sqlite.Statement>();

  constructor(file: string) {
    this.sqlite = new Sqlite(file);
    this.sqlite.pragma('journal_mode = WAL');
    this.sqlite.pragma('synchronous = NORMAL');
    this.sqlite.pragma('foreign_keys = ON');
  }

  private statement(sql: string): Sqlite.Statement {
    let statement = this.statements.get(sql);
    if (!statement) this.statements.set(sql, (statement = this.sqlite.prepare(sql)));
    return statement;
  }

  all<Row>(sql: string, ...values: unknown[]): Row[] {
    return this.statement(sql).all(...values.map(bindable)) as Row[];
  }

  one<Row>(sql: string, ...values: unknown[]): Row | undefined {
    return this.statement(sql).get(...values.map(bindable)) as Row | undefined;
  }

  /** Returns the number of changed rows. */
  run(sql: string, ...values: unknown[]): number {
    return this.statement(sql).run(...values.map(bindable)).changes;
  }

  insert(table: string, row: Record<string, unknown>): void {
    const columns = Object.keys(row);
    this.run(
      `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      ...Object.values(row),
    );
  }

  /** Changes the given columns of the row with this id. */
  update(table: string, id: string, row: Record<string, unknown>): number {
    const columns = Object.keys(row);
    if (!columns.length) return 0;
    const assignments = columns.map((column) => `${column} = ?`).join(', ');
    return this.run(`UPDATE ${table} SET ${assignments} WHERE id = ?`, ...Object.values(row), id);
  }

  count(from: string, condition: Condition): number {
    return this.one<{ n: number }>(
      `SELECT count(*) AS n FROM ${from} WHERE ${condition.sql}`,
      ...condition.values,
    )!.n;
  }

  /** Runs `work` in a transaction. `work` must be synchronous. */
  transaction<Result>(work: () => Result): Result {
    return this.sqlite.transaction(work).immediate();
  }

  close(): void {
    this.statements.clear();
    this.sqlite.close();
  }
}
