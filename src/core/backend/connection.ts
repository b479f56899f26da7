import type { Reachability } from '@/platform/network/types';

import { createReconnectDetector, watchReachability } from './reachability';

export interface Connection {
  isConnected: boolean;
  isOffline: boolean;
  justCameOnline: boolean;
}

export const ONLINE: Connection = { isConnected: true, isOffline: false, justCameOnline: false };

const CAME_BACK_SHOWN_MS = 3_000;

/** An unknown state counts as connected. */
const isConnected = (state: Reachability) => state.isConnected !== false;

/** Reports the connection with each change until the returned function is called. */
export function watchConnection(show: (connection: Connection) => void): () => void {
  const cameBack = createReconnectDetector(isConnected);
  let present = ONLINE;
  let signal: ReturnType<typeof setTimeout> | undefined;

  const report = (changes: Partial<Connection>) => show((present = { ...present, ...changes }));
  const take = (state: Reachability) => {
    const hasComeBack = cameBack(state);
    const connected = isConnected(state);
    report({ isConnected: connected, isOffline: !connected, ...(hasComeBack && { justCameOnline: true }) });
    if (!hasComeBack) return;
    clearTimeout(signal);
    signal = setTimeout(() => report({ justCameOnline: false }), CAME_BACK_SHOWN_MS);
  };

  const stop = watchReachability(take);
  return () => {
    stop();
    clearTimeout(signal);
  };
}
