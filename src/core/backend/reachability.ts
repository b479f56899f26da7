import { getReachability, onReachability } from '@/platform/network';
import type { Reachability } from '@/platform/network/types';

/** Connected, and the internet not reported out of reach; what is not known counts as given. */
const isReachable = ({ isConnected, isInternetReachable }: Reachability): boolean =>
  isConnected !== false && isInternetReachable !== false;

/** Tells with each report whether the network has just come back after having been reported gone. */
export function cameBackTest(available: (state: Reachability) => boolean = isReachable) {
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
    // A change heard meanwhile is newer.
    (state) => void (awaitsFirst && take(state)),
    () => undefined,
  );
  return () => {
    awaitsFirst = false;
    end();
  };
}

/** Where single requests die and others are answered, each end of a silence must not start everything anew. */
const SHORTEST_PAUSE_MS = 10_000;

type BackListener = (hadNoSignal: boolean) => void;
const listeners = new Set<BackListener>();
let isSilent = false;
let lastTold = -Infinity;

/** To be told of each request to the backend, whether it was answered: a phone may say "connected" on a dead line. */
export function noteAnswer(wasAnswered: boolean): void {
  if (!wasAnswered) isSilent = true;
  else if (isSilent && Date.now() - lastTold >= SHORTEST_PAUSE_MS) {
    isSilent = false;
    lastTold = Date.now();
    for (const listener of [...listeners]) listener(false);
  }
}

/** The signal has come back, or the backend's first answer after a silence has come. */
export function onNetworkBack(listener: BackListener): () => void {
  const cameBack = cameBackTest();
  const end = watchReachability((state) => void (cameBack(state) && listener(true)));
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    end();
  };
}
