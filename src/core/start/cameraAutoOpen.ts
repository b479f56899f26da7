import { isAppLockedNow, onUnlock } from '@/core/lock/appLockState';
import { SIGN_IN_SCREENS } from '@/core/navigation/routeParams';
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

/** Returns whether this edition's tabs should open the camera now, which they do once per app start. */
export async function claimCameraOpening(edition: AppMode): Promise<boolean> {
  if (tried.has(edition)) return false;
  if (edition === 'offline') {
    tried.add(edition);
    return getCameraAutoOpen();
  }
  // A "no" isn't final here: the tabs ask again, for example after the user has changed the password.
  if ((await isForceChangePassword()) || !(await getCameraAutoOpen()) || tried.has(edition)) return false;
  tried.add(edition);
  return true;
}

/** Cancels the automatic opening, for an app that was started to show another screen. */
export function forgoCameraOpening(): void {
  tried.add('offline').add('network');
  cancelCameraOpenTimer();
}

interface NavigationState {
  index?: number;
  routes: { name: string; state?: NavigationState }[];
}

/** Tells whether one of these is the visible screen, also in a nested navigator. */
function isOn(names: readonly string[], state: NavigationState | undefined): boolean {
  const route = state?.routes[state.index ?? state.routes.length - 1];
  return route !== undefined && (names.includes(route.name) || isOn(names, route.state));
}

export const isOnCameraRoute = (state: NavigationState | undefined): boolean => isOn(['camera'], state);

/**
 * Opens the camera after a short delay, in which a sign-out can still cancel it, or as soon as the app is
 * unlocked. Whichever comes first, it opens once.
 */
export function tryAutoOpenCamera(open: () => void, readNavigation: () => NavigationState | undefined): void {
  if (isAppTransitionActive()) return;
  let isWaiting = true;
  const openNow = () => {
    if (!isWaiting) return;
    isWaiting = false;
    // The session may have ended during the delay. Photos taken then would belong to its user.
    if (isAppTransitionActive() || isOn(['camera', ...SIGN_IN_SCREENS], readNavigation())) return;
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
