import type { Coordinates } from '@/core/location/gcj02';

import { cleanAddress, reverseGeocode } from '../geocoding';
import type { PageMessage } from '../page/bridge';

export interface PickedLocation extends Coordinates {
  /** Empty while it is not known yet. */
  address: string;
}

/** The address of a place that has none. */
export const UNKNOWN_PLACE = '未知位置';

export const DEFAULT_START: Coordinates = { latitude: 39.4704, longitude: 75.9891 };

export const isOnEarth = (latitude: number, longitude: number): boolean =>
  Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;

/** The empty text when there is none. */
export const addressAt = async ({ latitude, longitude }: Coordinates): Promise<string> =>
  cleanAddress(await reverseGeocode(latitude, longitude));

/** What the picker's page reports: a point as soon as the pin rests on it, and again with its address. */
export function pickIn({ type, latitude, longitude, address = '' }: PageMessage): PickedLocation | null {
  if (type !== 'pinMoved' && type !== 'locationSelected') return null;
  if (typeof latitude !== 'number' || typeof longitude !== 'number' || typeof address !== 'string')
    return null;
  return isOnEarth(latitude, longitude) ? { latitude, longitude, address } : null;
}
