import {
  getPresentLocation,
  type LocationListener,
  refreshLocation,
  type UserLocation,
} from '@/core/location/location';
import { showToast } from '@/ui/feedback/toast';

import type { MapPosition } from './geocoding';

/** Returns the user's position; null if unknown, since the fallback isn't a place to measure from. */
export const userPositionIn = ({ latitude, longitude, isFallback }: UserLocation): MapPosition | null =>
  isFallback ? null : { lat: latitude, lng: longitude };

/** Finds the user after a button press, and asks for the permission again if there is no position. */
export async function locateUser(listener: LocationListener): Promise<MapPosition | null> {
  const known = await getPresentLocation(listener);
  const spot = known.isFallback ? await refreshLocation(listener) : known;
  // Asking and locating may take longer than the listener stays registered.
  listener(spot);
  const position = userPositionIn(spot);
  if (!position) showToast({ kind: 'error', title: '定位失败', text: '请检查定位权限或稍后重试' });
  return position;
}
