import type { SqliteDatabase, SqlRunner } from './types';

/** Runs statements and transactions one after another on a single connection. */
export function queuedDatabase(connection: SqlRunner & { close(): Promise<void> }): SqliteDatabase {
  let last: Promise<unknown> = Promise.resolve();

  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const mine = last.then(work);
    last = mine.catch(() => undefined);
    return mine;
  }

  return {
    exec: (sql) => inTurn(() => connection.exec(sql)),
    run: (sql, values) => inTurn(() => connection.run(sql, values)),
    all: (sql, values) => inTurn(() => connection.all(sql, values)),
    close: () => inTurn(() => connection.close()),
    transaction: (work) =>
      inTurn(async () => {
        await connection.exec('BEGIN');
        try {
          const result = await work(connection);
          await connection.exec('COMMIT');
          return result;
        } catch (error) {
          await connection.exec('ROLLBACK').catch(() => undefined);
          throw error;
        }
      }),
  };
}
