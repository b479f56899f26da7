import type { MapPosition } from './geocoding';

const EARTH_RADIUS_M = 6_371_000;

const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** Along the great circle, in metres. */
export function calculateDistance(from: MapPosition, to: MapPosition): number {
  const half =
    Math.sin(radians(to.lat - from.lat) / 2) ** 2 +
    Math.cos(radians(from.lat)) * Math.cos(radians(to.lat)) * Math.sin(radians(to.lng - from.lng) / 2) ** 2;
  return EARTH_RADIUS_M * 2 * Math.atan2(Math.sqrt(half), Math.sqrt(1 - half));
}

export const calculateDistanceKm = (from: MapPosition, to: MapPosition): number =>
  calculateDistance(from, to) / 1000;

/** "850米", "1.3公里": on the customer map. */
export const formatDistance = (metres: number): string =>
  metres < 1000 ? `${Math.round(metres)}米` : `${(metres / 1000).toFixed(1)}公里`;

/** "850m", "1.3km": on today's route and the lead map. */
export const formatDistanceKm = (kilometres: number): string =>
  kilometres < 1 ? `${Math.round(kilometres * 1000)}m` : `${kilometres.toFixed(1)}km`;
