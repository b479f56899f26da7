export type SqlValue = string | number | null | Uint8Array;

/** What can be asked of an open database, inside and outside a transaction. */
export interface SqlRunner {
  /** One or more statements without values. */
  exec(sql: string): Promise<void>;
  run(sql: string, values?: readonly SqlValue[]): Promise<{ changes: number }>;
  all<Row>(sql: string, values?: readonly SqlValue[]): Promise<Row[]>;
}

export interface SqliteDatabase extends SqlRunner {
  /**
   * All of the work or none of it. Inside, only the given runner is used: the database's own operations wait
   * until the transaction has ended, so that nobody else's statement slips into it.
   */
  transaction<Result>(work: (runner: SqlRunner) => Promise<Result>): Promise<Result>;
  close(): Promise<void>;
}
