/** Tells the lead list to reload because leads were changed on another screen. */
let changes = 0;
/**
 * The last change that each list has noticed. A list opened from the statistics lies on top of another one,
 * and each must notice the change.
 */
const seenBy = new WeakMap<object, number>();
const ANYBODY = {};

export function markOutcallDirty(): void {
  changes++;
}

/** Returns whether leads have changed since this reader last asked. */
export function consumeOutcallDirty(reader: object = ANYBODY): boolean {
  const was = changes > (seenBy.get(reader) ?? 0);
  seenBy.set(reader, changes);
  return was;
}

/** Marks the change before and after the work, since a list read in between doesn't contain it yet. */
export async function markingChange<Result>(work: () => Promise<Result>): Promise<Result> {
  markOutcallDirty();
  try {
    return await work();
  } finally {
    markOutcallDirty();
  }
}
