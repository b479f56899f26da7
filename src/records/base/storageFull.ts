/** How browsers, SQLite and the file system say that there is no room left. */
const STORAGE_FULL = /quota|exceeded|disk is full|SQLITE_FULL|ENOSPC|no space left/i;

export const isStorageFull = (error: unknown): boolean =>
  STORAGE_FULL.test(String((error as Error | null)?.message));
