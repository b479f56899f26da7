import { getAppMode } from './connectionMode';
import type { SafeRouter } from './safeRouter';

/** Where the customer list of the active edition stands. */
export const resolveCustomerListRoute = (): Promise<string> =>
  getAppMode().then(
    (mode) => (mode === 'network' ? '/network' : '/(tabs)'),
    () => '/(tabs)',
  );

/** The way on for a screen that has no screen to go back to. */
export async function goCustomerList(router: SafeRouter): Promise<void> {
  router.replace(await resolveCustomerListRoute());
}
