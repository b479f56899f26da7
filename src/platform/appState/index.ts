import { AppState, type AppStateStatus } from 'react-native';

import type { AppStateName } from './types';

const named = (status: AppStateStatus | null): AppStateName =>
  status === 'background' || status === 'inactive' ? status : 'active';

export const currentAppState = (): AppStateName => named(AppState.currentState);

export function onAppState(listener: (state: AppStateName) => void): () => void {
  const subscription = AppState.addEventListener('change', (status) => listener(named(status)));
  return () => subscription.remove();
}
