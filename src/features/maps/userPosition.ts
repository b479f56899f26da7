import {
  getPresentLocation,
  type LocationListener,
  refreshLocation,
  type UserLocation,
} from '@/core/location/location';
import { showToast } from '@/ui/feedback/toast';

import type { MapPosition } from './geocoding';

/** Null where the user's position is not known: what stands in for it is no place to measure from. */
export const userPositionIn = ({ latitude, longitude, isFallback }: UserLocation): MapPosition | null =>
  isFallback ? null : { lat: latitude, lng: longitude };

/** For a button. Where there is no position, the permission is asked for once more. The listener hears what is found. */
export async function locateUser(listener: LocationListener): Promise<MapPosition | null> {
  const known = await getPresentLocation(listener);
  const spot = known.isFallback ? await refreshLocation(listener) : known;
  // A question and a fix take longer than some listeners are kept.
  listener(spot);
  const position = userPositionIn(spot);
  if (!position) showToast({ kind: 'error', title: '定位失败', text: '请检查定位权限或稍后重试' });
  return position;
}
