import { onNewPhone } from '../node/newPhone';
import type { Reachability } from './types';

const ONLINE: Reachability = { isConnected: true, isInternetReachable: true };
const listeners = new Set<(state: Reachability) => void>();
let current = ONLINE;

onNewPhone(() => {
  listeners.clear();
  current = ONLINE;
});

export const getReachability = async (): Promise<Reachability> => current;

export function onReachability(listener: (state: Reachability) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function setReachability(state: Reachability | boolean): void {
  current = typeof state === 'boolean' ? { isConnected: state, isInternetReachable: state } : state;
  listeners.forEach((listener) => listener(current));
}
