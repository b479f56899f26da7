/** Tells the lead list, when it is looked at again, that leads were changed elsewhere. */
let changes = 0;
/** A list that the statistics have opened lies over another one: each has to learn of a change. */
const seenBy = new WeakMap<object, number>();
const ANYBODY = {};

export function markOutcallDirty(): void {
  changes++;
}

/** Answers the mark and takes it away, for this reader only. */
export function consumeOutcallDirty(reader: object = ANYBODY): boolean {
  const was = changes > (seenBy.get(reader) ?? 0);
  seenBy.set(reader, changes);
  return was;
}

/** Marks before and after: a list read while the work goes on does not hold its change. */
export async function markingChange<Result>(work: () => Promise<Result>): Promise<Result> {
  markOutcallDirty();
  try {
    return await work();
  } finally {
    markOutcallDirty();
  }
}
