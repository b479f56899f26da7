import { useRootNavigationState } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { offlineSignIn } from '@/core/session/signedIn';
import { claimCameraOpening } from '@/core/start/cameraAutoOpen';
import { useCameraOpening } from '@/core/start/useCameraOpening';
import { useFirstLaunchPermissions } from '@/core/start/useFirstLaunchPermissions';
import { useUpdateOffers } from '@/core/update/useUpdateOffers';
import { NotifyingTabs } from '@/features/reminders/notifications/NotifyingTabs';

const isSignedIn = () =>
  offlineSignIn.readStrict().catch((error: unknown) => {
    console.error('Auth check error:', error);
    return false;
  });

/** The offline edition's tabs. A user who isn't signed in is sent to the sign-in screen. */
export default function TabLayout() {
  const router = useSafeRouter();
  const openCamera = useCameraOpening();
  const navigationKey = useRootNavigationState()?.key;
  const [start, setStart] = useState<'checking' | 'tabs' | 'camera'>('checking');

  const leave = useEffectEvent(() => router.replace('/login'));
  const begin = useEffectEvent((isForCamera: boolean) => {
    setStart(isForCamera ? 'camera' : 'tabs');
    if (isForCamera) openCamera();
  });

  useEffect(() => {
    if (!navigationKey) return;
    void isSignedIn().then(async (yes) => (yes ? begin(await claimCameraOpening('offline')) : leave()));
  }, [navigationKey]);

  // The camera screen asks for its own permission, and no update prompt may cover it.
  useFirstLaunchPermissions(start !== 'checking', start === 'camera' ? ['camera'] : []);
  useUpdateOffers('offline', start === 'tabs');

  return start === 'checking' ? null : <NotifyingTabs />;
}
