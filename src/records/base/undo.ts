/**
 * One change over several stores: when a step fails, what the earlier ones did is taken back, and the failure reaches
 * the caller.
 *
 *     await allOrNothing(async (ifLaterFails) => {
 *       await addRow(row);
 *       ifLaterFails(() => removeRow(row.id));
 *       await …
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
