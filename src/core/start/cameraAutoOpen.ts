import { isAppLockedNow, onUnlock } from '@/core/lock/appLockState';
import {
  cancelCameraOpenTimer,
  isAppTransitionActive,
  registerCameraOpenTimer,
} from '@/core/session/appTransition';
import type { AppMode } from '@/core/session/connectionMode';
import { isForceChangePassword } from '@/core/session/forcePassword';
import { userSwitch } from '@/core/storage/userSwitch';

const OPEN_AFTER_MS = 700;

export const { get: getCameraAutoOpen, set: setCameraAutoOpen } = userSwitch('camera_auto_open');

const tried = new Set<AppMode>();

/** Whether the tab frame of this edition is to open the camera now: once in the life of the process. */
export async function takesCameraOpening(edition: AppMode): Promise<boolean> {
  if (tried.has(edition)) return false;
  if (edition === 'offline') {
    tried.add(edition);
    return getCameraAutoOpen();
  }
  // The network frame asks again until the answer is yes: after a new password, or a change of the user's switch.
  if ((await isForceChangePassword()) || !(await getCameraAutoOpen()) || tried.has(edition)) return false;
  tried.add(edition);
  return true;
}

/** The app was started for another screen, which the camera must not cover. */
export function forgoCameraOpening(): void {
  tried.add('offline').add('network');
  cancelCameraOpenTimer();
}

interface NavigationState {
  index?: number;
  routes: { name: string; state?: NavigationState }[];
}

/** Whether the camera is the screen in front, however deep it stands. */
export function isOnCameraRoute(state: NavigationState | undefined): boolean {
  const route = state?.routes[state.index ?? state.routes.length - 1];
  return route !== undefined && (route.name === 'camera' || isOnCameraRoute(route.state));
}

/**
 * Opens the camera after a moment, in which a sign-out may still call it off; at once when the app is unlocked
 * before. It opens once, whichever comes first.
 */
export function tryAutoOpenCamera(open: () => void, readNavigation: () => NavigationState | undefined): void {
  if (isAppTransitionActive()) return;
  let isWaiting = true;
  const openNow = () => {
    if (!isWaiting) return;
    isWaiting = false;
    if (isAppTransitionActive() || isOnCameraRoute(readNavigation())) return;
    try {
      open();
    } catch (error) {
      console.warn('[autoCamera] push failed', error);
    }
  };
  registerCameraOpenTimer(setTimeout(openNow, OPEN_AFTER_MS));
  if (!isAppLockedNow()) return;
  const stopListening = onUnlock(() => {
    stopListening();
    openNow();
  });
}
