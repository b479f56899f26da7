/** The system's own screens come up sooner. One whose answer never came does not count for ever. */
const OPENS_WITHIN_MS = 10_000;

let began = -Infinity;

/** For what opens a screen of the system: to Android that is leaving the app, to the user it is not. */
export async function onErrand<Result>(work: () => Promise<Result>): Promise<Result> {
  const mine = Date.now();
  began = mine;
  try {
    return await work();
  } finally {
    if (began === mine) began = -Infinity;
  }
}

/** Whether the app itself has just opened such a screen. */
export const isOnErrand = (): boolean => Date.now() - began < OPENS_WITHIN_MS;
