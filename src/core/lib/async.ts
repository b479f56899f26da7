/** Concurrent callers share one run; the next call after its end starts a new one. */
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
  /** Later callers start a new run, although the present one still goes on for those who wait for it. */
  return Object.assign(call, { forget: () => void (running = null) });
}

const turns = new Map<string, Promise<unknown>>();

/**
 * Runs works of one name one after the other, in the order of the calls. A work must not ask for its own name
 * again: it would wait for itself.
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

/** Fails with the message when nothing came in time; the work itself goes on unheard. */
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

/** Works through the items with at most `limit` under way; results in the order of the items. */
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
 * For screens that load again before the last load has answered: only the load started last may show its result.
 * `const isNewest = loads.start(); … if (isNewest()) show(result)`. `stop()` on leaving makes all of them old.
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
 * For long work: awaited between its steps, it lets the screen have its turn before a finger feels the wait. Tells
 * whether it did.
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
