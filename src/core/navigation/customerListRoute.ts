import type { Href } from 'expo-router';

import { getAppMode } from '@/core/session/connectionMode';

import { type SafeRouter, useSafeRouter } from './safeRouter';

/** Returns the route of the active edition's customer list. */
export const resolveCustomerListRoute = (): Promise<string> =>
  getAppMode().then(
    (mode) => (mode === 'network' ? '/network' : '/(tabs)'),
    () => '/(tabs)',
  );

/** Opens the customer list, for a screen that can't go back. Tabs that are already open are reused. */
export async function goCustomerList(router: SafeRouter): Promise<void> {
  router.dismissTo((await resolveCustomerListRoute()) as Href);
}

/** Returns a function that goes back, or opens the customer list if the screen is the first after a start. */
export function useBackOrCustomerList(): () => void {
  const router = useSafeRouter();
  return () => (router.canGoBack() ? router.back() : void goCustomerList(router));
}
