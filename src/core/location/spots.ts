import { calculateDistance } from './distance';
import type { Coordinates } from './gcj02';
import { positionOf } from './positionOf';

/**
 * A customer's position may come from the phone, the map platform, a pin or the stored record, each with an
 * error of some metres. Only this module decides which of them counts.
 */

/** A position and its possible error in metres. */
export interface Spot extends Coordinates {
  reach: number;
}

/** Possible error of a house's position on the map platform. */
export const HOUSE_METRES = 100;

/**
 * Returns the possible error in metres of a position with this accuracy. One phone in three is farther from its
 * cell tower position than the accuracy says, hardly any twice as far.
 */
export const reachOf = (accuracy = HOUSE_METRES): number =>
  accuracy > HOUSE_METRES ? 2 * accuracy : accuracy;

/** Indoors a phone may only get the position of its cell tower, or keep the previous one. */
export const isRough = ({ reach }: Spot): boolean => reach > HOUSE_METRES;

interface Place {
  latitude?: unknown;
  longitude?: unknown;
  /** Accuracy in metres, as reported by the phone. */
  accuracy?: number;
  /** Null for a stored position: nobody knows how it was found, and it counts as that of a house. */
  reach?: number | null;
}

/** Returns null for a record without a position. */
export function spotIn({ latitude, longitude, accuracy, reach }: Place): Spot | null {
  const position = positionOf(latitude, longitude);
  return position && { latitude: position.lat, longitude: position.lng, reach: reach ?? reachOf(accuracy) };
}

export const distanceOf = (one: Coordinates, other: Coordinates): number =>
  calculateDistance({ lat: one.latitude, lng: one.longitude }, { lat: other.latitude, lng: other.longitude });

/** Returns the more exact of two positions of the same place if both can be right, else the later one. */
export function betterSpot(earlier: Spot | null, later: Spot | null): Spot | null {
  if (!earlier || !later) return earlier ?? later;
  const canBothBeRight = distanceOf(earlier, later) <= earlier.reach + later.reach;
  return canBothBeRight && earlier.reach <= later.reach ? earlier : later;
}
