/** System screens open within this time. After it, a call that never returns is ignored. */
const OPENS_WITHIN_MS = 10_000;

let began = -Infinity;

/** Runs work that opens a system screen. To Android this is leaving the app, to the user it isn't. */
export async function withSystemScreen<Result>(work: () => Promise<Result>): Promise<Result> {
  const mine = Date.now();
  began = mine;
  try {
    return await work();
  } finally {
    if (began === mine) began = -Infinity;
  }
}

/** Returns whether the app itself has just opened a system screen. */
export const hasOpenedSystemScreen = (): boolean => Date.now() - began < OPENS_WITHIN_MS;
