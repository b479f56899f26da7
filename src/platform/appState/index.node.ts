import { onNewPhone } from '../node/newPhone';
import type { AppStateName } from './types';

const listeners = new Set<(state: AppStateName) => void>();
let current: AppStateName = 'active';

onNewPhone(() => {
  listeners.clear();
  current = 'active';
});

export const currentAppState = (): AppStateName => current;

export function onAppState(listener: (state: AppStateName) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function setAppState(state: AppStateName): void {
  current = state;
  listeners.forEach((listener) => listener(state));
}
