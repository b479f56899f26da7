import { useRootNavigationState } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';

import { claimCameraOpening } from '@/core/start/cameraAutoOpen';
import { useCameraOpening } from '@/core/start/useCameraOpening';
import { useUpdateOffers } from '@/core/update/useUpdateOffers';
import { NotifyingTabs } from '@/features/reminders/notifications/NotifyingTabs';

/** The network edition's tabs. The stack around them keeps out users who aren't signed in. */
export default function NetworkTabs() {
  const openCamera = useCameraOpening();
  const navigation = useRootNavigationState();
  const begin = useEffectEvent(async () => {
    if (await claimCameraOpening('network')) openCamera();
  });

  // Asks after each navigation whether to open the camera.
  useEffect(() => {
    if (navigation?.key) void begin();
  }, [navigation]);

  useUpdateOffers('network', true);

  return <NotifyingTabs />;
}
