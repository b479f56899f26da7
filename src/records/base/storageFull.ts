/** How browsers, SQLite and the file system say that there is no room left. */
const STORAGE_FULL = /quota|exceeded|disk is full|SQLITE_FULL|ENOSPC|no space left/i;

export function isStorageFull(error: unknown): boolean {
  const { message, cause } = (error ?? {}) as Partial<Error>;
  return STORAGE_FULL.test(String(message)) || (cause !== undefined && isStorageFull(cause));
}
