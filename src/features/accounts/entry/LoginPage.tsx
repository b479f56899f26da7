import { useEffect, useEffectEvent } from 'react';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { routeBySignIn } from '@/core/start/startRoute';

/** The offline edition's entry: its tabs for who is signed in, else its sign-in. */
export function LoginPage() {
  const router = useSafeRouter();
  const open = useEffectEvent((route: string) => router.replace(route));
  useEffect(() => void routeBySignIn('offline').then((route) => open(route)), []);
  return null;
}
