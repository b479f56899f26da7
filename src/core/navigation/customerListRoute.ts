import type { Href } from 'expo-router';

import { getAppMode } from '@/core/session/connectionMode';

import { type SafeRouter, useSafeRouter } from './safeRouter';

/** Where the customer list of the active edition stands. */
export const resolveCustomerListRoute = (): Promise<string> =>
  getAppMode().then(
    (mode) => (mode === 'network' ? '/network' : '/(tabs)'),
    () => '/(tabs)',
  );

/** The way on for a screen that has no screen to go back to. The frame that lies beneath is not opened twice. */
export async function goCustomerList(router: SafeRouter): Promise<void> {
  router.dismissTo((await resolveCustomerListRoute()) as Href);
}

/** The way back of a screen that may be the first after a start. */
export function useBackOrCustomerList(): () => void {
  const router = useSafeRouter();
  return () => (router.canGoBack() ? router.back() : void goCustomerList(router));
}
