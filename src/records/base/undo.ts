/**
 * Runs a change that involves several stores. After each step, `work` calls `ifLaterFails` with a function that
 * undoes it. If a later step fails, these functions run in reverse order and the error is rethrown.
 */
export async function allOrNothing<Result>(
  work: (ifLaterFails: (undo: () => Promise<unknown>) => void) => Promise<Result>,
): Promise<Result> {
  const undos: (() => Promise<unknown>)[] = [];
  try {
    return await work((undo) => void undos.unshift(undo));
  } catch (error) {
    for (const undo of undos) {
      await undo().catch((failure: unknown) => console.error('[records] 撤销失败:', failure));
    }
    throw error;
  }
}
