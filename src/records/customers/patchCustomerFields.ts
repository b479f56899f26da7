import type { Customer, CustomerFields } from '@/records/base/types';

import { patchLocalCustomers } from './onPhone/customers';
import { isLocalOnlyId } from './onPhone/origin';
import { updateLocalCustomer } from './writing';

/**
 * Changes some fields of a customer and answers it; nothing when there is none. A draft of the network edition stays
 * one: an update would complete it.
 */
export async function patchCustomerFields(
  id: string,
  changes: CustomerFields,
): Promise<Customer | null | undefined> {
  if (!isLocalOnlyId(id)) return updateLocalCustomer(id, changes);
  const [patched] = await patchLocalCustomers(new Map([[id, changes]]));
  return patched;
}
