import { Stack, usePathname, useRootNavigationState } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';

import { networkDetour } from '@/core/navigation/networkGuard';
import { useSafeRouter } from '@/core/navigation/safeRouter';

/** Routes without options of their own. A route of this folder that isn't listed is still part of the stack. */
const SCREENS = [
  'account',
  'admin',
  'users',
  'user-edit',
  'login-logs',
  'teams',
  'team-members',
  'team-contacts',
  'groups',
  'group-members',
  'realname',
  'join-request',
  'ranking',
  'public-sea',
  'customer-duplicate',
];

/** The network edition's screens. Each navigation is checked, also to a screen above this stack. */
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
      <Stack.Screen name="(tabs)" />
      <Stack.Screen name="change-password" options={{ gestureEnabled: false }} />
      {SCREENS.map((name) => (
        <Stack.Screen key={name} name={name} />
      ))}
    </Stack>
  );
}
