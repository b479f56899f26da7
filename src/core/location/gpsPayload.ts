import { withTimeout } from '@/core/lib/async';

import { getUserLocation } from './location';

/** The phone's position in the backend's format; empty if none was found in time. */
export type GpsPayload = { gpsLng: number; gpsLat: number } | Record<string, never>;

/** Rounds to six decimals: the services accept no more. */
export const sixDecimals = (degrees: number) => Math.round(degrees * 1e6) / 1e6;

export async function collectGpsPayload(timeLimitMs = 2_500): Promise<GpsPayload> {
  try {
    const { longitude, latitude, isFallback } = await withTimeout(
      getUserLocation(),
      timeLimitMs,
      'no position yet',
    );
    return isFallback ? {} : { gpsLng: sixDecimals(longitude), gpsLat: sixDecimals(latitude) };
  } catch {
    return {};
  }
}

export const hasGps = ({ gpsLng, gpsLat }: GpsPayload): boolean =>
  Number.isFinite(gpsLng) && Number.isFinite(gpsLat);
