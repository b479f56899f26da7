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
  /**
   * The address that the position belongs to, once another is typed; null while it is the present one. The empty text stands
   * for none: a radio mast was heard, beside a typed address that may tell more.
   */
  spotAddress?: string | null;
}

/** The address that stands there is the one that the position was found with. */
export const hasOwnAddress = ({ address, spotAddress = null }: Place): boolean =>
  spotAddress === null || trimmedText(address) === spotAddress;

/** The position, unless the address was changed by more than a completion: then it is another place. */
export const spotOf = (place: Place): Spot | null =>
  trimmedText(place.address).includes(streetOf(place.spotAddress ?? '')) ? spotIn(place) : null;

/** The position as it is stored with the address. That may tell more than a radio mast, and is looked up first. */
export function settledSpot(place: Place): Spot | null {
  const spot = spotOf(place);
  return spot && isRough(spot) && !hasOwnAddress(place) ? null : spot;
}

/** What changes for a place when somebody is found there at `spot`. */
export function placeFoundAt(place: Place, spot: Spot): Partial<Spot & { spotAddress: string | null }> {
  const known = spotOf(place);
  if (closer(known, spot) === known) return {};
  const isInDoubt = isRough(spot) && trimmedText(place.address) !== '' && !settledSpot(place);
  return { ...spot, spotAddress: isInDoubt ? '' : null };
}
