import { useRootNavigationState } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';

import { takesCameraOpening } from '@/core/start/cameraAutoOpen';
import { useCameraOpening } from '@/core/start/useCameraOpening';
import { useUpdateOffers } from '@/core/update/useUpdateOffers';
import { NotifyingTabs } from '@/features/reminders/notifications/NotifyingTabs';

/** The network edition's frame; the network stack around it keeps out who is not signed in. */
export default function NetworkTabs() {
  const openCamera = useCameraOpening();
  const navigation = useRootNavigationState();
  const begin = useEffectEvent(async () => {
    if (await takesCameraOpening('network')) openCamera();
  });

  // Asked again with every step among the screens.
  useEffect(() => {
    if (navigation?.key) void begin();
  }, [navigation]);

  useUpdateOffers('network', true);

  return <NotifyingTabs />;
}
