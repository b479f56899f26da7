import { closer, isRough, type Spot, spotIn } from '@/core/location/spots';
import { trimmedText } from '@/records/base/fields';

import { streetOf } from './addresses';

/** A customer or a lead, as far as it lies somewhere. */
export interface Place {
  address?: string | null;
  region?: string | null;
  latitude?: unknown;
  longitude?: unknown;
  /** How far off the position may be, in metres; null for a stored one. */
  reach?: number | null;
  /** The one that the position was found with, once another stands there: empty for none, null while it is the same. */
  formerAddress?: string | null;
}

/** The address that stands there is the one that the position was found with. */
export const hasOwnAddress = ({ address, formerAddress = null }: Place): boolean =>
  formerAddress === null || trimmedText(address) === formerAddress;

/** The position, unless the address was changed by more than a completion: then it is another place. */
export const spotOf = (place: Place): Spot | null =>
  trimmedText(place.address).includes(streetOf(place.formerAddress ?? '')) ? spotIn(place) : null;

/** The position as it is stored with the address. That may tell more than a radio mast, and is looked up first. */
export function settledSpot(place: Place): Spot | null {
  const spot = spotOf(place);
  return spot && isRough(spot) && !hasOwnAddress(place) ? null : spot;
}

/**
 * What changes for a place when somebody is found there at `spot`. A radio mast knows nothing of a typed address, which may
 * tell more: its position counts as found before that.
 */
export function placeFoundAt(place: Place, spot: Spot): Partial<Spot & { formerAddress: string | null }> {
  const known = spotOf(place);
  if (closer(known, spot) === known) return {};
  const isInDoubt = isRough(spot) && trimmedText(place.address) !== '' && !settledSpot(place);
  return { ...spot, formerAddress: isInDoubt ? '' : null };
}
