import { Stack, usePathname, useRootNavigationState } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';

import { networkDetour } from '@/core/networkGuard';
import { useSafeRouter } from '@/core/safeRouter';

/** The network edition's screens. Every step among them is checked; screens above the stack are not its concern. */
export default function NetworkStack() {
  const router = useSafeRouter();
  const navigationKey = useRootNavigationState()?.key;
  const path = usePathname();
  const isInFront = path === '/network' || path.startsWith('/network/');
  const [isChecking, setChecking] = useState(true);
  const leave = useEffectEvent((route: string) => router.replace(route));

  useEffect(() => {
    if (!navigationKey || !isInFront) return;
    let isOld = false;
    void networkDetour(path).then((detour) => {
      if (isOld) return;
      if (detour) leave(detour);
      else setChecking(false);
    });
    return () => {
      isOld = true;
    };
  }, [navigationKey, isInFront, path]);

  if (isChecking) return null;
  return (
    <Stack screenOptions={{ headerShown: false, animation: 'slide_from_right' }}>
      <Stack.Screen name="change-password" options={{ gestureEnabled: false }} />
    </Stack>
  );
}
