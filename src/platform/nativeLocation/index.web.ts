import { checkPermission } from '../permissions/index.web';
import { registerDevice } from '../web/device.web';
import { bestFix, type FixSource } from './bestFix';
import type { Fix, NativeLocation } from './types';

/** A position set by a test; "none" for a phone that finds none, null for the browser's own position. */
let simulated: Fix | 'none' | null = null;

const browserSource =
  (enableHighAccuracy: boolean, maximumAge: number): FixSource =>
  (onFix, onError) => {
    const { geolocation } = navigator;
    const options = { enableHighAccuracy, maximumAge };
    const watch = geolocation.watchPosition(({ coords }) => onFix(coords), onError, options);
    return () => geolocation.clearWatch(watch);
  };

export const nativeLocation: NativeLocation | null = {
  async getCurrentPosition({ timeout, enableHighAccuracy, minAccuracy, forceRefresh }) {
    if (!(await checkPermission('location'))) throw new Error('Missing permission for the location');
    if (simulated === 'none') throw new Error('No position available');
    if (simulated) return simulated;
    const source = browserSource(enableHighAccuracy, forceRefresh ? 0 : 60_000);
    const { latitude, longitude, accuracy } = await bestFix([source], { timeout, minAccuracy });
    return { latitude, longitude, accuracy };
  },
};

registerDevice('location', {
  set: (fix: Omit<Fix, 'accuracy'> & Partial<Fix>) => void (simulated = { accuracy: 10, ...fix }),
  fail: () => void (simulated = 'none'),
  browser: () => void (simulated = null),
});
