import { NoAnswerError } from '@/core/backend/apiClient';
import { sharedRun } from '@/core/lib/async';
import type { Coordinates } from '@/core/location/gcj02';
import { closer, distanceOf, isRough, type Spot, spotIn } from '@/core/location/spots';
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

import { namesPlace } from './addresses';
import { geocodeSpot } from './geocoding';
import { hasOwnAddress, type Place, settledSpot, spotOf } from './place';

/** The platform may know a house number some hundred metres off its door; at home is farther away. */
const DOOR_METRES = 500;

const isAt = (place: Place, spot: Spot | null): boolean => {
  const present = spotIn(place);
  return present && spot ? distanceOf(present, spot) < 1 : present === spot;
};

/**
 * Where the former address of a stored position lies: who stands exactly there was only put there by it, anybody else was
 * found. Undefined while nobody can be asked.
 */
async function formerAddressSpot(place: Place): Promise<Spot | null | undefined> {
  const isStored = spotIn(place) !== null && place.reach == null;
  const address = isStored && trimmedText(place.formerAddress);
  return address ? geocodeSpot(address, place.region) : null;
}

/**
 * No save waits for a position: where the address of a saved record lies follows by itself, unless the record has another
 * place or address by then. `read` answers the record as it is now, null when it is gone. `write` stores the position at
 * once or not at all: on its way it could meet another address. Never fails; false asks to be called again later, as the
 * record is still on its way to the backend, or nobody answers.
 */
export async function followAddress(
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
    // Without an address they may be stored where a visit was noted at home: the first one that names a place tells.
    const isFirst = place.reach == null && !place.formerAddress && namesPlace(address, place.region);
    if (wasFound && isCompleted && !isRough(before) && !isFirst) return true;

    const answer = await geocodeSpot(address, place.region);
    if (isFirst && before && answer && distanceOf(before, answer) < DOOR_METRES) return true;
    const present = await read();
    // Somebody may have placed it since it was last answered.
    if (!present || trimmedText(present.address) !== address || !isAt(present, settledSpot(place)))
      return true;
    if (present._pendingSync || answer === undefined) return false;

    // Another address may be the right name of the same place, as of a village. One that nobody knows may lie anywhere.
    const isSamePlace = isCompleted || (wasFound && answer !== null);
    const known = wasFound ? before : former;
    const spot = isSamePlace ? closer(known, answer) : answer;
    if (spot && !isAt(present, spot)) await write({ latitude: spot.latitude, longitude: spot.longitude });
    return true;
  } catch (error) {
    if (error instanceof NoAnswerError) return false;
    console.warn('[followAddress]', error);
    return true;
  }
}

const placeNow = (id: string, place: Place): Promise<boolean> =>
  followAddress(
    place,
    async () => {
      const { customer, isReached } = await readCustomer(id, { waits: true });
      if (!isReached && !customer?._pendingSync) throw new NoAnswerError();
      return customer;
    },
    (position) => placeLocalCustomer(id, position),
  );

/** Who is saved again while they wait keeps what was found of them before: the form knows only what is stored. */
async function withWaiting(id: string, place: Place): Promise<Place> {
  const waiting = (await readUnplaced<Place>()).find((one) => one.id === id)?.place;
  // Since then they have been found elsewhere.
  if (!waiting || !isAt(place, settledSpot(waiting))) return place;
  const kept = { ...waiting, address: place.address, region: place.region };
  // Given back the address that they were found with, they would count as placed, though nothing may be stored.
  return hasOwnAddress(kept) ? place : kept;
}

/** The same for a saved customer, also when the signal comes back after the app has ended. */
export async function placeCustomer(id: string, customer: Place): Promise<void> {
  const { address, region, latitude, longitude, reach, formerAddress } = customer;
  const run = sentRuns();
  try {
    const place = await withWaiting(id, { address, region, latitude, longitude, reach, formerAddress });
    if (await placeNow(id, place)) return void (await dropUnplaced(id));
    await keepUnplaced(id, place);
    onNextSent(placeWaiting, run);
  } catch (error) {
    console.warn('[placeCustomer]', error);
  }
}

/** Those who could not be placed when they were saved. Never fails. */
export const placeWaiting = sharedRun(async () => {
  try {
    // After a sign-out they wait for its user to come back.
    if ((await getAppMode()) === 'network' && !(await isNetLoggedIn())) return;
    const run = sentRuns();
    for (const { id, place } of await readUnplaced<Place>())
      if (await placeNow(id, place)) await dropUnplaced(id);
    const isAnybodyLeft = (await readUnplaced()).length > 0;
    // A customer whose save has arrived meanwhile was looked up too soon, and needs another run at once.
    placeWaiting.forget();
    if (isAnybodyLeft) onNextSent(placeWaiting, run);
  } catch (error) {
    console.warn('[placeWaiting]', error);
  }
});
