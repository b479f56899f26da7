import { useEffect, useEffectEvent } from 'react';

import { useSafeRouter } from '@/core/navigation/safeRouter';

import { startAppActivity } from './appActivity';
import { startForceUpdateGuard } from './forceUpdateGuard';
import { startKeepAliveGuard } from './keepAliveGuard';
import { startLocationHeartbeat } from './locationHeartbeat';
import { startSessionGuard } from './sessionGuard';

/** Runs a guard while the component is mounted. A route that the guard opens replaces the current screen. */
function useGuard(start: (openRoute: (path: string) => void) => () => void): void {
  const router = useSafeRouter();
  const begin = useEffectEvent(() => start((path) => router.replace(path)));
  useEffect(() => begin(), []);
}

/** The root layout uses these hooks once, in this order. */
export const useBackgroundKeepAlive = () => useGuard(startKeepAliveGuard);
export const useSessionGuard = () => useGuard(startSessionGuard);
export const useForceUpdateGuard = () => useGuard(startForceUpdateGuard);
export const useLocationHeartbeat = () => useGuard(startLocationHeartbeat);
export const useAppActivity = () => useGuard(startAppActivity);
