import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { setAppLocked } from '@/core/lock/appLockState';
import { clearAppTransition, markAppTransition } from '@/core/session/appTransition';
import { storedEntries } from '@/platform/keyValue/index.node';

import { getCameraAutoOpen, isOnCameraRoute, tryAutoOpenCamera } from './cameraAutoOpen';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => {
  vi.useRealTimers();
  clearAppTransition();
  setAppLocked(false);
});

const tabs = {
  routes: [{ name: 'camera' }, { name: '(tabs)', state: { index: 0, routes: [{ name: 'index' }] } }],
};
const signIn = { routes: [{ name: '__root', state: { routes: [{ name: 'network-login' }] } }] };
const camera = { index: 0, routes: [{ name: 'network', state: { routes: [{ name: 'camera' }] } }] };

it('detects the camera only when it is the current screen', () => {
  expect([isOnCameraRoute(undefined), isOnCameraRoute(tabs), isOnCameraRoute(camera)]).toEqual([
    false,
    false,
    true,
  ]);
});

it.each([
  [undefined, true],
  ['', true],
  ['{', true],
  ['false', false],
])('opens the camera automatically with the setting %j: %s', async (stored, wanted) => {
  if (stored !== undefined) storedEntries.set('camera_auto_open', stored);
  expect(await getCameraAutoOpen()).toBe(wanted);
});

it.each<[string, () => void, typeof tabs | typeof camera | typeof signIn, number]>([
  ['opens the camera once if the app is unlocked before the delay ends', () => setAppLocked(false), tabs, 1],
  ['opens the camera once if the app is unlocked after the delay', () => undefined, tabs, 1],
  ["doesn't open the camera if it is open already", () => undefined, camera, 0],
  ["doesn't open the camera over the sign-in when the session has ended", () => undefined, signIn, 0],
  ["doesn't open the camera after a sign-out", () => markAppTransition('logout'), tabs, 0],
])('%s', (_, meanwhile, state, times) => {
  setAppLocked(true);
  const open = vi.fn();
  tryAutoOpenCamera(open, () => state);
  meanwhile();
  vi.advanceTimersByTime(700);
  setAppLocked(false);
  expect(open).toHaveBeenCalledTimes(times);
});
