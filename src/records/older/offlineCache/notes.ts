/** Returns an error handler that only logs the failure. */
export const note =
  (work: string) =>
  (error: unknown): void =>
    console.error(`Failed to ${work}:`, error);

/** Returns an error handler that logs the failure and throws it again. */
export const report =
  (work: string) =>
  (error: unknown): never => {
    note(work)(error);
    throw error;
  };
