/** Matches the messages with which browsers, SQLite and the file system report that storage is full. */
const STORAGE_FULL = /quota|exceeded|disk is full|SQLITE_FULL|ENOSPC|no space left/i;

export function isStorageFull(error: unknown): boolean {
  const { message, cause } = (error ?? {}) as Partial<Error>;
  if (error instanceof StorageFullError || STORAGE_FULL.test(String(message))) return true;
  return cause !== undefined && isStorageFull(cause);
}

/** Thrown when the phone's storage is full. The message can be shown to the user. */
export class StorageFullError extends Error {
  constructor(cause?: unknown) {
    super('手机存储空间不足，请清理后重试', { cause });
  }
}
