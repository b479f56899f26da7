import Geolocation from '@react-native-community/geolocation';
import * as Location from 'expo-location';

import { bestFix, type FixSource } from './bestFix';
import type { Fix, NativeLocation } from './types';

/** Age up to which a position cached by the phone counts as current. */
const HELD_FOR_MS = 60_000;

type Position = { coords: { latitude: number; longitude: number; accuracy: number | null } };

const fixOf = ({ coords: { latitude, longitude, accuracy } }: Position): Fix => ({
  latitude,
  longitude,
  accuracy: accuracy ?? Number.MAX_SAFE_INTEGER,
});

/**
 * Listens to Google's location service: satellites, cell towers and networks. Many phones sold in China lack
 * it.
 */
const googleSource =
  (maxAge: number): FixSource =>
  (onFix, onError) => {
    const hear = (position: Position | null) => void (position && onFix(fixOf(position)));
    if (maxAge > 0) Location.getLastKnownPositionAsync({ maxAge }).then(hear, () => undefined);
    const options = {
      accuracy: Location.Accuracy.Highest,
      distanceInterval: 0,
      mayShowUserSettingsDialog: false,
    };
    const watching = Location.watchPositionAsync(options, hear, onError);
    watching.catch(onError);
    return () => void watching.then((watch) => watch.remove()).catch(() => undefined);
  };

Geolocation.setRNConfiguration({ skipPermissionRequests: true, locationProvider: 'android' });

/** Listens to Android's own sources, satellites or networks, by requesting one position after another. */
const androidSource =
  (enableHighAccuracy: boolean, timeout: number, maxAge: number): FixSource =>
  (onFix, onError) => {
    let stopped = false;
    function next(maximumAge: number): void {
      if (stopped) return;
      const options = { enableHighAccuracy, timeout, maximumAge };
      Geolocation.getCurrentPosition((position) => (onFix(fixOf(position)), next(0)), onError, options);
    }
    next(maxAge);
    return () => void (stopped = true);
  };

/** Null on a phone without the means to find its position. */
export const nativeLocation: NativeLocation | null = {
  getCurrentPosition({ timeout, enableHighAccuracy, minAccuracy, forceRefresh }) {
    const maxAge = forceRefresh ? 0 : HELD_FOR_MS;
    const sources = [googleSource(maxAge), androidSource(false, timeout, maxAge)];
    if (enableHighAccuracy) sources.push(androidSource(true, timeout, maxAge));
    return bestFix(sources, { timeout, minAccuracy });
  },
};
