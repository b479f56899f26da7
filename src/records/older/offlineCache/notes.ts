/** Most failures here only stand on the console. */
export const note =
  (work: string) =>
  (error: unknown): void =>
    console.error(`Failed to ${work}:`, error);

/** Notes the failure and passes it on. */
export const report =
  (work: string) =>
  (error: unknown): never => {
    note(work)(error);
    throw error;
  };
