import { hideAsync, preventAutoHideAsync } from 'expo-splash-screen';

/** Keeps the system's start image up until `hideSplash`; called as early as possible. */
export function holdSplash(): void {
  preventAutoHideAsync().catch(() => undefined);
}

export function hideSplash(): void {
  hideAsync().catch(() => undefined);
}
