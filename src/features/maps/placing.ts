import { withTimeout } from '@/core/lib/async';
import { closer, distanceOf, isRough, type Spot, spotIn } from '@/core/location/spots';
import { trimmedText } from '@/records/base/fields';
import { isEncrypted } from '@/records/base/piiCrypto';
import { onNextSent, PATIENCE_MS, sentRuns } from '@/records/queue';

import { geocodeSpot } from './geocoding';

/** A customer or a lead, as far as it lies somewhere. */
interface Place {
  address?: string | null;
  region?: string | null;
  latitude?: unknown;
  longitude?: unknown;
  /** Of the position; absent where nobody knows. */
  reach?: number;
  /** The backend has not got all of it yet. */
  _pendingSync?: unknown;
}

const isAt = (place: Place, spot: Spot | null): boolean => {
  const present = spotIn(place);
  return present && spot ? distanceOf(present, spot) < 1 : present === spot;
};

/**
 * Where a customer is whose user, or photo, was found at `spot`. That of a radio mast doesn't count before the map platform
 * was asked for the address: null while it can't be.
 */
export async function placeFoundAt(customer: Place, spot: Spot): Promise<Spot | null> {
  const known = spotIn(customer);
  if (known || !isRough(spot) || !trimmedText(customer.address)) return closer(known, spot);
  const asking = geocodeSpot(customer.address, customer.region);
  const answer = await withTimeout(asking, PATIENCE_MS, 'no answer').catch(() => undefined);
  return answer === undefined ? null : closer(answer, spot);
}

/** A position, and the address that stood beside it. */
type AddressedSpot = Spot & { address: string };

/** What is stored may be no more than the middle of the township that the address named alone: then as much is known of it. */
async function asFound(former: AddressedSpot, region: Place['region']): Promise<Spot> {
  const answer = isRough(former) ? null : await geocodeSpot(former.address, region);
  return answer && isAt(former, answer) ? answer : former;
}

/**
 * No save waits for a position: where the address of a saved record lies follows by itself, unless the record has another
 * place or address by then. `former` is where it was found before the address was completed. `read` answers the record as
 * it is now, null when nobody can tell. `write` stores the position at once or not at all: on its way it could meet another
 * address. Never fails.
 */
export async function followAddress(
  place: Place,
  read: () => Promise<Place | null>,
  write: (position: { latitude: number; longitude: number }) => Promise<unknown>,
  former: AddressedSpot | null = null,
): Promise<void> {
  const address = trimmedText(place.address);
  if (!address || isEncrypted(address) || (spotIn(place) && !former)) return;
  try {
    const answer = await geocodeSpot(address, place.region);
    const known = former && (await asFound(former, place.region));
    const found = answer === undefined ? null : closer(known, answer);
    const run = sentRuns();
    const present = await read();
    // Somebody may have placed it since it was last answered.
    if (!present || trimmedText(present.address) !== address || !isAt(present, spotIn(place))) return;
    // Without signal the map platform could not be asked either.
    if (present._pendingSync) return onNextSent(() => followAddress(place, read, write, former), run);
    if (found && !isAt(present, found)) await write({ latitude: found.latitude, longitude: found.longitude });
  } catch (error) {
    console.warn('[followAddress]', error);
  }
}
