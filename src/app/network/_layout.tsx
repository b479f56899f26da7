import { Stack, usePathname, useRootNavigationState } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';

import { networkDetour } from '@/core/navigation/networkGuard';
import { useSafeRouter } from '@/core/navigation/safeRouter';

/** The network edition's screens. Every step is checked, also one to a screen that opens above them. */
export default function NetworkStack() {
  const router = useSafeRouter();
  const navigationKey = useRootNavigationState()?.key;
  const path = usePathname();
  const [isChecking, setChecking] = useState(true);
  const leave = useEffectEvent((route: string) => router.replace(route));

  useEffect(() => {
    if (!navigationKey) return;
    let isOld = false;
    void networkDetour(path).then((detour) => {
      if (isOld) return;
      if (detour) leave(detour);
      else setChecking(false);
    });
    return () => {
      isOld = true;
    };
  }, [navigationKey, path]);

  if (isChecking) return null;
  return (
    <Stack screenOptions={{ headerShown: false, animation: 'slide_from_right' }}>
      <Stack.Screen name="change-password" options={{ gestureEnabled: false }} />
    </Stack>
  );
}
