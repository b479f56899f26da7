import { hideAsync, preventAutoHideAsync } from 'expo-splash-screen';

/** Keeps the splash screen visible until `hideSplash` is called. Call it as early as possible. */
export function holdSplash(): void {
  preventAutoHideAsync().catch(() => undefined);
}

export function hideSplash(): void {
  hideAsync().catch(() => undefined);
}
