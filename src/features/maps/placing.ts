import { positionOf } from '@/core/location/positionOf';
import { trimmedText } from '@/records/base/fields';
import { isEncrypted } from '@/records/base/piiCrypto';
import { onNextSent, sentRuns } from '@/records/queue';

import { addressInRegion, geocode, type MapPosition } from './geocoding';

/** A customer or a lead, as far as it lies somewhere. */
interface Place {
  address?: string | null;
  region?: string | null;
  latitude?: unknown;
  longitude?: unknown;
  /** The backend has not got all of it yet. */
  _pendingSync?: unknown;
}

const isPlaced = ({ latitude, longitude }: Place) => positionOf(latitude, longitude) !== null;

/**
 * No save waits for a position: where the address of a saved record lies follows by itself, unless the record has a
 * place or another address by then. `read` answers it as it is now, null when nobody can tell. `write` stores the
 * position at once or not at all: on its way it could meet another address. Never fails.
 */
export async function followAddress(
  place: Place,
  read: () => Promise<Place | null>,
  write: (position: { latitude: number; longitude: number }) => Promise<unknown>,
): Promise<void> {
  const address = trimmedText(place.address);
  if (!address || isEncrypted(address) || isPlaced(place)) return;
  try {
    const found: MapPosition | null = await geocode(addressInRegion(address, place.region));
    const run = sentRuns();
    const present = found && (await read());
    // Somebody may have placed it since it was last answered.
    if (!present || trimmedText(present.address) !== address || isPlaced(present)) return;
    if (present._pendingSync) return onNextSent(() => followAddress(place, read, write), run);
    await write({ latitude: found.lat, longitude: found.lng });
  } catch (error) {
    console.warn('[followAddress]', error);
  }
}
