import { followAddress } from '@/features/maps';
import type { Customer } from '@/records/base/types';
import { placeLocalCustomer, readCustomer } from '@/records/customers';

type Place = Pick<Customer, 'address' | 'latitude' | 'longitude' | 'region'>;

/** Adds to a saved customer where its address lies. */
export const placeCustomer = (id: string, place: Place): Promise<void> =>
  followAddress(
    place,
    async () => {
      const { customer, isReached } = await readCustomer(id, { waits: true });
      return isReached || customer?._pendingSync ? customer : null;
    },
    (position) => placeLocalCustomer(id, position),
  );
