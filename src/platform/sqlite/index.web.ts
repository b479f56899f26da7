import { registerDevice } from '../web/device.web';
import { requestPersistentStorage } from '../web/lastingStorage.web';
import { openSqlite as open } from './shared';
import type { SqliteDatabase, SqlValue } from './types';

/** The browser's SQLite can only open as many databases as there were files in its folder when it started. */
const ROOM_FOR_FILES = 32;

let making: Promise<void> | null = null;

function makeRoom(): Promise<void> {
  making ??= (async () => {
    const root = await navigator.storage.getDirectory();
    const folder = await root.getDirectoryHandle('expo-sqlite', { create: true });
    // Creates the files in parallel: one by one, each would have to wait for other work of the page.
    await Promise.all(
      Array.from({ length: ROOM_FOR_FILES }, (_, number) =>
        folder.getFileHandle(`room-${number}`, { create: true }),
      ),
    );
  })();
  making.catch(() => (making = null));
  return making;
}

/**
 * Opens a database with large pages and a cache of 32 MB, because each page read or written is a slow call to
 * the browser.
 */
async function openTuned(fileName: string): Promise<SqliteDatabase> {
  const database = await open(fileName, requestPersistentStorage);
  await database.exec('PRAGMA page_size = 32768; PRAGMA cache_size = -32768; PRAGMA temp_store = MEMORY');
  return database;
}

let lastOpening: Promise<unknown> = Promise.resolve();

/**
 * Opens one database after another: two first calls at the same time would start two engines, and one of the
 * databases would lose its tables.
 */
export function openSqlite(fileName: string): Promise<SqliteDatabase> {
  const opening = lastOpening.then(makeRoom).then(() => openTuned(fileName));
  lastOpening = opening.catch(() => undefined);
  return opening;
}

/** `__device.sqlite`: inserts the rows that a test or benchmark starts with. */
registerDevice('sqlite', {
  async run(fileName: string, statements: { sql: string; params?: SqlValue[] }[]) {
    const database = await openSqlite(fileName);
    for (const { sql, params } of statements) await database.run(sql, params);
    await database.close();
  },
});
