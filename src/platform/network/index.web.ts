import { registerDevice } from '../web/device.web';
import type { Reachability } from './types';

const listeners = new Set<(state: Reachability) => void>();
let simulated: boolean | null = null;

function current(): Reachability {
  const online = simulated ?? navigator.onLine;
  return { isConnected: online, isInternetReachable: online };
}

const tell = () => listeners.forEach((listener) => listener(current()));

export const getReachability = async (): Promise<Reachability> => current();

export function onReachability(listener: (state: Reachability) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function simulate(online: boolean | null): void {
  simulated = online;
  tell();
}

if (typeof window !== 'undefined') {
  window.addEventListener('online', tell);
  window.addEventListener('offline', tell);
  registerDevice('network', { set: simulate, browser: () => simulate(null) });
}
