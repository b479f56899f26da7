import { calculateDistance } from './distance';
import type { Coordinates } from './gcj02';
import { positionOf } from './positionOf';

/**
 * Where a customer is, is told by the phone, the map platform, a pin and what is stored. Each may be wrong by some metres,
 * and `closer` is the one rule that weighs them.
 */

/** A position; the truth lies within `reach` metres of it. */
export interface Spot extends Coordinates {
  reach: number;
}

/** Of a house that the map platform knows. */
export const HOUSE_METRES = 100;

/** One phone in three is farther from its radio mast's position than the accuracy says, hardly any twice as far. */
export const reachOf = (accuracy = HOUSE_METRES): number =>
  accuracy > HOUSE_METRES ? 2 * accuracy : accuracy;

/** Indoors a phone may know its radio mast alone, or the last door. */
export const isRough = ({ reach }: Spot): boolean => reach > HOUSE_METRES;

interface Place {
  latitude?: unknown;
  longitude?: unknown;
  /** Metres, as a phone tells them. */
  accuracy?: number;
  /** Null for what is stored: nobody knows any more how that was found, and it counts as a house. */
  reach?: number | null;
}

/** Null for what lies nowhere yet. */
export function spotIn({ latitude, longitude, accuracy, reach }: Place): Spot | null {
  const position = positionOf(latitude, longitude);
  return position && { latitude: position.lat, longitude: position.lng, reach: reach ?? reachOf(accuracy) };
}

export const distanceOf = (one: Coordinates, other: Coordinates): number =>
  calculateDistance({ lat: one.latitude, lng: one.longitude }, { lat: other.latitude, lng: other.longitude });

/** Of two spots that tell of one place, the more exact one while both can be right, else the later. */
export function closer(earlier: Spot | null, later: Spot | null): Spot | null {
  if (!earlier || !later) return earlier ?? later;
  const canBothBeRight = distanceOf(earlier, later) <= earlier.reach + later.reach;
  return canBothBeRight && earlier.reach <= later.reach ? earlier : later;
}
