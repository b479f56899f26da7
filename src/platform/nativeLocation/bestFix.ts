import type { Fix, FixRequest } from './types';

/** Starts to listen and returns a function that stops it. `failed` means that no more positions will come. */
export type FixSource = (heard: (fix: Fix) => void, failed: (reason: unknown) => void) => () => void;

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

    function heard(fix: Fix): void {
      if (!best || fix.accuracy <= best.accuracy) best = fix;
      if (minAccuracy <= 0 || fix.accuracy <= minAccuracy) end(null);
    }

    function failed(reason: unknown): void {
      listening -= 1;
      if (listening === 0) end(reason);
    }

    const timer = setTimeout(() => end(new Error(`No position within ${timeout}ms`)), timeout);
    for (const source of sources) {
      const stop = source(heard, failed);
      if (ended) stop();
      else stops.push(stop);
    }
  });
}
