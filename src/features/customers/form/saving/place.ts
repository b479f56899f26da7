import { addressInRegion, geocode } from '@/features/maps';
import { trimmedText } from '@/records/base/fields';
import { isEncrypted } from '@/records/base/piiCrypto';
import type { Customer } from '@/records/base/types';
import { readCustomer, updateLocalCustomer } from '@/records/customers';

type Place = Pick<Customer, 'address' | 'latitude' | 'longitude' | 'region'>;

const isPlaced = ({ latitude, longitude }: Place) => Boolean(Number(latitude) && Number(longitude));

/**
 * No save waits for a position: where the address lies follows by itself, unless the customer has a place or another
 * address by then. Never fails.
 */
export async function placeCustomer(id: string, place: Place): Promise<void> {
  const address = trimmedText(place.address);
  if (!address || isEncrypted(address) || isPlaced(place)) return;
  try {
    const found = await geocode(addressInRegion(address, place.region));
    if (!found) return;
    const { customer, isReached } = await readCustomer(id, { waits: true });
    // Somebody may have placed it since it was last answered.
    if (!customer || !isReached || trimmedText(customer.address) !== address || isPlaced(customer)) return;
    await updateLocalCustomer(customer.id, { latitude: found.lat, longitude: found.lng });
  } catch (error) {
    console.warn('[CustomerCreate] Auto geocode failed:', error);
  }
}
