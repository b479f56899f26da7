import { useNavigationContainerRef } from 'expo-router';

import { useSafeRouter } from '@/core/navigation/safeRouter';

import { tryAutoOpenCamera } from './cameraAutoOpen';

/** Returns a function that opens the camera shortly, unless it is open or the user is signing out by then. */
export function useCameraOpening(): () => void {
  const router = useSafeRouter();
  const navigation = useNavigationContainerRef();
  return () =>
    tryAutoOpenCamera(
      () => router.push('/camera'),
      () => navigation.current?.getRootState(),
    );
}
