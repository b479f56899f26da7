import { registerDevice } from '../web/device.web';
import type { AppStateName } from './types';

const listeners = new Set<(state: AppStateName) => void>();
let simulated: AppStateName | null = null;

export const currentAppState = (): AppStateName =>
  simulated ?? (document.visibilityState === 'hidden' ? 'background' : 'active');

export function onAppState(listener: (state: AppStateName) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

if (typeof document !== 'undefined') {
  let told = currentAppState();
  const update = () => {
    const state = currentAppState();
    if (state === told) return;
    told = state;
    listeners.forEach((listener) => listener(state));
  };
  const simulate = (state: AppStateName | null) => {
    simulated = state;
    update();
  };
  document.addEventListener('visibilitychange', update);
  registerDevice('appState', { set: simulate, browser: () => simulate(null) });
}
