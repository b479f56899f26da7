import { followAddress } from '@/features/maps';
import type { Customer } from '@/records/base/types';
import { placeLocalCustomer, readCustomer } from '@/records/customers';

import type { CustomerForm } from '../customerFormState';

type Place = Pick<Customer, 'address' | 'latitude' | 'longitude' | 'region'>;

/** Adds to a saved customer where its address lies; `former` is where they were found before that was completed. */
export const placeCustomer = (id: string, place: Place, former: CustomerForm['former']): Promise<void> =>
  followAddress(
    place,
    async () => {
      const { customer, isReached } = await readCustomer(id, { waits: true });
      return isReached || customer?._pendingSync ? customer : null;
    },
    (position) => placeLocalCustomer(id, position),
    former,
  );
