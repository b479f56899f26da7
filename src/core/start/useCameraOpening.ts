import { useNavigationContainerRef } from 'expo-router';

import { useSafeRouter } from '@/core/navigation/safeRouter';

import { tryAutoOpenCamera } from './cameraAutoOpen';

/** Opens the camera shortly, unless the user is there or on the way out by then. */
export function useCameraOpening(): () => void {
  const router = useSafeRouter();
  const navigation = useNavigationContainerRef();
  return () =>
    tryAutoOpenCamera(
      () => router.push('/camera'),
      () => navigation.current?.getRootState(),
    );
}
