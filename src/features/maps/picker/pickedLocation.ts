import type { Coordinates } from '@/core/location/gcj02';

import { cleanAddress } from '../addresses';
import { reverseGeocode } from '../geocoding';
import type { PageMessage } from '../page/bridge';

export interface PickedLocation extends Coordinates {
  /** Empty while it is not known yet. */
  address: string;
}

/** Shown for a place without an address. */
export const UNKNOWN_PLACE = '未知位置';

export const DEFAULT_START: Coordinates = { latitude: 39.4704, longitude: 75.9891 };

export const isOnEarth = (latitude: number, longitude: number): boolean =>
  Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;

/** Returns the address of a position; empty if there is none. */
export const addressAt = async ({ latitude, longitude }: Coordinates): Promise<string> =>
  cleanAddress(await reverseGeocode(latitude, longitude));

/**
 * Reads a place from a message of the picker's page, which reports each place twice: when the pin rests on it,
 * and again with its address.
 */
export function pickIn({ type, latitude, longitude, address = '' }: PageMessage): PickedLocation | null {
  if (type !== 'pinMoved' && type !== 'locationSelected') return null;
  if (typeof latitude !== 'number' || typeof longitude !== 'number' || typeof address !== 'string')
    return null;
  return isOnEarth(latitude, longitude) ? { latitude, longitude, address } : null;
}
