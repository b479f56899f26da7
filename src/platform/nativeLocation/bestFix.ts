import type { Fix, FixRequest } from './types';

/** Starts to listen and returns a function that stops it. `onError` means that no more positions will come. */
export type FixSource = (onFix: (fix: Fix) => void, onError: (reason: unknown) => void) => () => void;

/**
 * Listens to several sources at once and returns the first position that is accurate enough. At the time limit,
 * or when all sources have failed, it returns the most accurate one so far.
 */
export function bestFix(
  sources: FixSource[],
  { timeout, minAccuracy }: Pick<FixRequest, 'timeout' | 'minAccuracy'>,
): Promise<Fix> {
  return new Promise((resolve, reject) => {
    let best: Fix | null = null;
    let listening = sources.length;
    let ended = false;
    const stops: (() => void)[] = [];

    function end(reason: unknown): void {
      if (ended) return;
      ended = true;
      clearTimeout(timer);
      stops.forEach((stop) => stop());
      if (best) resolve(best);
      else reject(reason);
    }

    function onFix(fix: Fix): void {
      if (!best || fix.accuracy <= best.accuracy) best = fix;
      if (minAccuracy <= 0 || fix.accuracy <= minAccuracy) end(null);
    }

    function onError(reason: unknown): void {
      listening -= 1;
      if (listening === 0) end(reason);
    }

    const timer = setTimeout(() => end(new Error(`No position within ${timeout}ms`)), timeout);
    for (const source of sources) {
      const stop = source(onFix, onError);
      if (ended) stop();
      else stops.push(stop);
    }
  });
}
