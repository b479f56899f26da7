import { getReachability, onReachability } from '@/platform/network';
import type { Reachability } from '@/platform/network/types';

/** Returns false only if the phone reports that it has no connection or no internet. */
const isReachable = ({ isConnected, isInternetReachable }: Reachability): boolean =>
  isConnected !== false && isInternetReachable !== false;

/** Returns a function that takes each network state and tells whether the network has just come back. */
export function createReconnectDetector(available: (state: Reachability) => boolean = isReachable) {
  let wasGone = false;
  return (state: Reachability): boolean => {
    const isThere = available(state);
    const cameBack = isThere && wasGone;
    wasGone = !isThere;
    return cameBack;
  };
}

/** Reports the present state and each change of it. */
export function watchReachability(take: (state: Reachability) => void): () => void {
  let awaitsFirst = true;
  const end = onReachability((state) => {
    awaitsFirst = false;
    take(state);
  });
  getReachability().then(
    // A change that was reported in the meantime is newer than this state.
    (state) => void (awaitsFirst && take(state)),
    () => undefined,
  );
  return () => {
    awaitsFirst = false;
    end();
  };
}

/**
 * Minimum time between two reports. Otherwise listeners would reload all the time when only some requests get
 * through.
 */
const SHORTEST_PAUSE_MS = 10_000;

type BackListener = (hadNoSignal: boolean) => void;
const listeners = new Set<BackListener>();
let isSilent = false;
let lastTold = -Infinity;

/** Records whether the backend answered a request: a phone may say "connected" on a dead connection. */
export function noteAnswer(wasAnswered: boolean): void {
  if (!wasAnswered) isSilent = true;
  else if (isSilent && Date.now() - lastTold >= SHORTEST_PAUSE_MS) {
    isSilent = false;
    lastTold = Date.now();
    for (const listener of [...listeners]) listener(false);
  }
}

/** Calls the listener when the phone is online again, or the backend answers again after a failed request. */
export function onNetworkBack(listener: BackListener): () => void {
  const cameBack = createReconnectDetector();
  const end = watchReachability((state) => void (cameBack(state) && listener(true)));
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    end();
  };
}
