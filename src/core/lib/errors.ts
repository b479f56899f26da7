/** Why something failed, for a message: what was thrown need not be an `Error`, nor have a text. */
export const reasonOf = (error: unknown, otherwise = '未知错误'): string =>
  (error as Error | null)?.message || otherwise;

/** What was thrown as a text, for the log and for records: nothing is put in its place. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
