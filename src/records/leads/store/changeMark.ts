/** Tells the lead list, when it is looked at again, that leads were changed elsewhere. */
let changed = false;

export function markOutcallDirty(): void {
  changed = true;
}

/** Answers the mark and takes it away. */
export function consumeOutcallDirty(): boolean {
  const was = changed;
  changed = false;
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
