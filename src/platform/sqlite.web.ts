import type { SqliteDatabase } from './sqlite.types';
import { openSqlite as open } from './sqlite.shared';

/** The browser's SQLite opens as many database files as its folder held files when it started. */
const ROOM_FOR_FILES = 32;

let making: Promise<void> | null = null;

function makeRoom(): Promise<void> {
  making ??= (async () => {
    const root = await navigator.storage.getDirectory();
    const folder = await root.getDirectoryHandle('expo-sqlite', { create: true });
    for (let number = 0; number < ROOM_FOR_FILES; number++) {
      await folder.getFileHandle(`room-${number}`, { create: true });
    }
  })();
  return making;
}

export async function openSqlite(fileName: string): Promise<SqliteDatabase> {
  await makeRoom();
  return open(fileName);
}
