import { NoAnswerError } from '@/core/backend/apiClient';
import { sharedRun } from '@/core/lib/async';
import type { Coordinates } from '@/core/location/gcj02';
import { betterSpot, distanceOf, isRough, type Spot, spotIn } from '@/core/location/spots';
import { getAppMode } from '@/core/session/connectionMode';
import { isNetLoggedIn } from '@/core/session/netToken';
import { trimmedText } from '@/records/base/fields';
import { isEncrypted } from '@/records/base/piiCrypto';
import {
  dropUnplaced,
  keepUnplaced,
  placeLocalCustomer,
  readCustomer,
  readUnplaced,
} from '@/records/customers';
import { onNextSent, sentRuns } from '@/records/queue';

import { isSpecificAddress } from './addresses';
import { geocodeSpot } from './geocoding';
import { hasOwnAddress, type Place, spotOf, spotToSave } from './place';

/**
 * A stored position this near to the geocoded address is that of the door: the platform may be some hundred
 * metres off. A salesperson's home is farther away.
 */
const DOOR_METRES = 500;

const isAt = (place: Place, spot: Spot | null): boolean => {
  const present = spotIn(place);
  return present && spot ? distanceOf(present, spot) < 1 : present === spot;
};

/**
 * Geocodes the previous address of a stored position. If the result is that very position, it was only derived
 * from the address; otherwise it was measured. Undefined if the platform can't be asked.
 */
async function formerAddressSpot(place: Place): Promise<Spot | null | undefined> {
  const isStored = spotIn(place) !== null && place.reach == null;
  const address = isStored && trimmedText(place.formerAddress);
  return address ? geocodeSpot(address, place.region) : null;
}

/**
 * Updates the position of a saved record after its address has changed, so that no save has to wait for
 * geocoding. Does nothing if the record has another position or address by then. `read` returns the current
 * record, or null if it is gone. `write` must store the position at once or not at all, since the address may
 * change before a retry. Never fails. Returns false to be called again later: the record isn't on the backend
 * yet, or a service doesn't answer.
 */
export async function updatePositionFromAddress(
  place: Place,
  read: () => Promise<(Place & { _pendingSync?: unknown }) | null>,
  write: (position: Coordinates) => Promise<unknown>,
): Promise<boolean> {
  const address = trimmedText(place.address);
  const before = spotIn(place);
  if (!address || isEncrypted(address) || (before && hasOwnAddress(place))) return true;
  try {
    const former = await formerAddressSpot(place);
    if (former === undefined) return false;
    const wasFound = before !== null && !isAt(place, former);
    const isCompleted = spotOf(place) !== null;
    // A position stored without an address may be the salesperson's home, if the visit was entered there. The
    // first specific address shows whether it is.
    const isFirst = place.reach == null && !place.formerAddress && isSpecificAddress(address, place.region);
    if (wasFound && isCompleted && !isRough(before) && !isFirst) return true;

    const answer = await geocodeSpot(address, place.region);
    if (isFirst && before && answer && distanceOf(before, answer) < DOOR_METRES) return true;
    const present = await read();
    // Someone may have changed the position meanwhile.
    if (!present || trimmedText(present.address) !== address || !isAt(present, spotToSave(place)))
      return true;
    if (present._pendingSync || answer === undefined) return false;

    // The new address may be the correct name of the same place, such as a village. One that the platform
    // doesn't know may be anywhere.
    const isSamePlace = isCompleted || (wasFound && answer !== null);
    const known = wasFound ? before : former;
    const spot = isSamePlace ? betterSpot(known, answer) : answer;
    if (spot && !isAt(present, spot)) await write({ latitude: spot.latitude, longitude: spot.longitude });
    return true;
  } catch (error) {
    if (error instanceof NoAnswerError) return false;
    console.warn('[updatePositionFromAddress]', error);
    return true;
  }
}

const placeNow = (id: string, place: Place): Promise<boolean> =>
  updatePositionFromAddress(
    place,
    async () => {
      const { customer, isReached } = await readCustomer(id, { waits: true });
      if (!isReached && !customer?._pendingSync) throw new NoAnswerError();
      return customer;
    },
    (position) => placeLocalCustomer(id, position),
  );

/**
 * Returns the place to geocode. If the customer is saved again before the previous address was geocoded,
 * keeps the position that was found before: the form knows only what is stored.
 */
async function withWaiting(id: string, place: Place): Promise<Place> {
  const waiting = (await readUnplaced<Place>()).find((one) => one.id === id)?.place;
  // The customer has been located elsewhere since.
  if (!waiting || !isAt(place, spotToSave(waiting))) return place;
  const kept = { ...waiting, address: place.address, region: place.region };
  // If the address is again the one for which the position was found, `kept` would count as finished, although
  // the position may not be stored.
  return hasOwnAddress(kept) ? place : kept;
}

/**
 * Updates the position of a saved customer from the address. Without network this is done later, even if the
 * app is closed meanwhile.
 */
export async function placeCustomer(id: string, customer: Place): Promise<void> {
  const { address, region, latitude, longitude, reach, formerAddress } = customer;
  const run = sentRuns();
  try {
    const place = await withWaiting(id, { address, region, latitude, longitude, reach, formerAddress });
    if (await placeNow(id, place)) return void (await dropUnplaced(id));
    await keepUnplaced(id, place);
    onNextSent(placePendingCustomers, run);
  } catch (error) {
    console.warn('[placeCustomer]', error);
  }
}

/** Updates the positions of customers that couldn't be geocoded when they were saved. Never fails. */
export const placePendingCustomers = sharedRun(async () => {
  try {
    // After a sign-out, they wait until their user signs in again.
    if ((await getAppMode()) === 'network' && !(await isNetLoggedIn())) return;
    const run = sentRuns();
    for (const { id, place } of await readUnplaced<Place>())
      if (await placeNow(id, place)) await dropUnplaced(id);
    const isAnybodyLeft = (await readUnplaced()).length > 0;
    // A save may have reached the backend after the lookup: another run must be able to start at once.
    placePendingCustomers.forget();
    if (isAnybodyLeft) onNextSent(placePendingCustomers, run);
  } catch (error) {
    console.warn('[placePendingCustomers]', error);
  }
});
