export type SqlValue = string | number | null | Uint8Array;

/** Operations of an open database, inside and outside a transaction. */
export interface SqlRunner {
  /** Runs one or more statements without values. */
  exec(sql: string): Promise<void>;
  run(sql: string, values?: readonly SqlValue[]): Promise<{ changes: number }>;
  all<Row>(sql: string, values?: readonly SqlValue[]): Promise<Row[]>;
}

export interface SqliteDatabase extends SqlRunner {
  /**
   * Runs all of the work or, if it fails, none of it. Inside, use only the given runner: the database's own
   * operations wait until the transaction has ended, so that no other statement becomes part of it.
   */
  transaction<Result>(work: (runner: SqlRunner) => Promise<Result>): Promise<Result>;
  close(): Promise<void>;
}
