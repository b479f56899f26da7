import { calculateDistance } from '@/core/location/distance';

import type { MapPosition } from './geocoding';

export const calculateDistanceKm = (from: MapPosition, to: MapPosition): number =>
  calculateDistance(from, to) / 1000;

/** Formats a distance for the customer map: "850米", "1.3公里". */
export const formatDistance = (metres: number): string =>
  metres < 1000 ? `${Math.round(metres)}米` : `${(metres / 1000).toFixed(1)}公里`;

/** Formats a distance for today's route and the lead map: "850m", "1.3km". */
export const formatDistanceKm = (kilometres: number): string =>
  kilometres < 1 ? `${Math.round(kilometres * 1000)}m` : `${kilometres.toFixed(1)}km`;
