/** Why something failed, for a message: what was thrown need not be an `Error`, nor have a text. */
export const reasonOf = (error: unknown, otherwise = '未知错误'): string =>
  (error as Error | null)?.message || otherwise;
