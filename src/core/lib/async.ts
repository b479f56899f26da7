/** Lets concurrent callers share one run of `work`; the next call after its end starts a new one. */
export function sharedRun<Result>(work: () => Promise<Result>): (() => Promise<Result>) & { forget(): void } {
  let running: Promise<Result> | null = null;
  const call = () => {
    if (running) return running;
    const mine = work().finally(() => {
      if (running === mine) running = null;
    });
    running = mine;
    return mine;
  };
  /** `forget` lets later calls start a new run. The current one continues for its callers. */
  return Object.assign(call, { forget: () => void (running = null) });
}

const turns = new Map<string, Promise<unknown>>();

/**
 * Runs tasks of the same name one after another, in the order of the calls. A task must not wait for another of
 * its own name: that would be a deadlock.
 */
export function inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const mine = (turns.get(name) ?? Promise.resolve()).then(work);
  const settled = mine.then(
    () => undefined,
    () => undefined,
  );
  turns.set(name, settled);
  void settled.then(() => {
    if (turns.get(name) === settled) turns.delete(name);
  });
  return mine;
}

/** Rejects with the message if `work` takes longer. The work itself continues, but its result is ignored. */
export function withTimeout<Result>(
  work: Promise<Result>,
  milliseconds: number,
  message: string,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(message)), milliseconds);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

export const delay = (milliseconds: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Processes the items with at most `limit` at the same time. Returns the results in the order of the items. */
export async function mapInPool<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item, index: number) => Promise<Result>,
): Promise<Result[]> {
  const results = new Array<Result>(items.length);
  let next = 0;
  const worker = async () => {
    while (next < items.length) {
      const index = next++;
      results[index] = await work(items[index] as Item, index);
    }
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, worker));
  return results;
}

/**
 * Lets only the latest load of a screen show its result, even if an earlier one ends after it: `const
 * isNewest = loads.start(); … if (isNewest()) show(result)`. Call `stop()` when the screen is left: then no
 * load may.
 */
export function newestLoad(): { start(): () => boolean; stop(): void } {
  let newest = 0;
  return {
    start() {
      const mine = ++newest;
      return () => mine === newest;
    },
    stop: () => void newest++,
  };
}

const LONGEST_STRETCH_MS = 25;

/**
 * Returns a function to await between the steps of long work. It pauses often enough to keep the screen
 * responsive, and returns whether it did.
 */
export function breather(): () => Promise<boolean> {
  let began = Date.now();
  return async () => {
    if (Date.now() - began <= LONGEST_STRETCH_MS) return false;
    await delay(0);
    began = Date.now();
    return true;
  };
}
