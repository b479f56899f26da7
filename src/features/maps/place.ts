import { betterSpot, isRough, type Spot, spotIn } from '@/core/location/spots';
import { trimmedText } from '@/records/base/fields';

import { streetOf } from './addresses';

/** Address and position of a customer or lead. */
export interface Place {
  address?: string | null;
  region?: string | null;
  latitude?: unknown;
  longitude?: unknown;
  /** How far off the position may be, in metres; null for a stored one. */
  reach?: number | null;
  /**
   * The address for which the position was found, if `address` has changed since. Empty if there was none; null
   * if it is still the same.
   */
  formerAddress?: string | null;
}

/** Returns whether the position was found for the current address. */
export const hasOwnAddress = ({ address, formerAddress = null }: Place): boolean =>
  formerAddress === null || trimmedText(address) === formerAddress;

/**
 * Returns the position; null if the address was replaced by that of another place. Completing an address keeps
 * the position.
 */
export const spotOf = (place: Place): Spot | null =>
  trimmedText(place.address).includes(streetOf(place.formerAddress ?? '')) ? spotIn(place) : null;

/**
 * Returns the position to save with the address. Null if it is only a cell tower's and the address was typed:
 * the address may be more exact, and is geocoded first.
 */
export function spotToSave(place: Place): Spot | null {
  const spot = spotOf(place);
  return spot && isRough(spot) && !hasOwnAddress(place) ? null : spot;
}

/**
 * Returns what changes when a place is located at `spot`; nothing if the known position is better. A cell
 * tower's position counts as found without the typed address, which may be more exact.
 */
export function placeFoundAt(place: Place, spot: Spot): Partial<Spot & { formerAddress: string | null }> {
  const known = spotOf(place);
  if (betterSpot(known, spot) === known) return {};
  const isInDoubt = isRough(spot) && trimmedText(place.address) !== '' && !spotToSave(place);
  return { ...spot, formerAddress: isInDoubt ? '' : null };
}
