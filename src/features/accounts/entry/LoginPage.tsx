import { useEffect, useEffectEvent } from 'react';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { routeBySignIn } from '@/core/start/startRoute';

/** Opens the offline edition: its tabs when a user is signed in, otherwise its sign-in screen. */
export function LoginPage() {
  const router = useSafeRouter();
  const open = useEffectEvent((route: string) => router.replace(route));
  useEffect(() => void routeBySignIn('offline').then((route) => open(route)), []);
  return null;
}
