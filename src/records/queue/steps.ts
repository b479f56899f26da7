/**
 * What must wait until the backend has made a record: its visits, its files, the mark on its lead. A step is plain
 * data, kept with the queued create; its kind names who runs it.
 */
export interface PendingStep {
  kind: string;
  /** Tells steps of a kind apart, over all records; a later one takes the place of one with its key. */
  key: string;
  data: Record<string, unknown>;
}

export interface StepOccasion {
  /** The step's own. */
  key: string;
  /** The step may have been done before without the phone having heard of it. */
  mayBeDone: boolean;
}

/**
 * Does a step for the record with this id of the backend. Whoever could do only a part answers the data of the rest;
 * a failure keeps the whole step. It runs in the record's turn.
 */
export type StepRunner = (
  recordId: string,
  data: Record<string, unknown>,
  occasion: StepOccasion,
) => Promise<Record<string, unknown> | void>;

const runners = new Map<string, StepRunner>();

export function registerStepRunner(kind: string, run: StepRunner): void {
  runners.set(kind, run);
}

/** Answers the data of what is left, null when all is done. */
export async function runStep(
  recordId: string,
  { kind, key, data }: PendingStep,
  mayBeDone: boolean,
): Promise<PendingStep['data'] | null> {
  const run = runners.get(kind);
  if (!run) throw new Error(`nobody runs steps of the kind ${kind}`);
  return (await run(recordId, data, { key, mayBeDone })) ?? null;
}
