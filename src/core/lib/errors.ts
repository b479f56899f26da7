import { StorageFullError } from '@/platform/shared/storageFull';

/** Returns the reason for a failure, for a message. A thrown value may be no `Error`, or have no text. */
export const reasonOf = (error: unknown, otherwise = '未知错误'): string =>
  (error as Error | null)?.message || otherwise;

/**
 * Returns the screen's own text for a failure, but the error's message when the phone's storage is full, since
 * a retry won't help then.
 */
export const failureMessage = (error: unknown, text: string): string =>
  error instanceof StorageFullError ? error.message : text;

/** Converts a thrown value to text, for logs and records. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
