import { StorageFullError } from '@/platform/shared/storageFull';

/** Why something failed, for a message: what was thrown need not be an `Error`, nor have a text. */
export const reasonOf = (error: unknown, otherwise = '未知错误'): string =>
  (error as Error | null)?.message || otherwise;

/** For a failure that has a text of its own: on a full phone it helps nobody to try again. */
export const unlessFull = (error: unknown, text: string): string =>
  error instanceof StorageFullError ? error.message : text;

/** What was thrown as a text, for the log and for records: nothing is put in its place. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
