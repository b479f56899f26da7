import { inTurn } from '@/core/lib/async';
import type { Customer, CustomerFields } from '@/records/base/types';
import {
  getLocalCustomerById,
  isDeviceOnlyId,
  patchLocalCustomers,
  updateLocalCustomer,
} from '@/records/customers';

/** A draft of the network edition stays one: an update would complete it. */
const store = async (id: string, changes: CustomerFields): Promise<Customer | null | undefined> =>
  isDeviceOnlyId(id)
    ? (await patchLocalCustomers(new Map([[id, changes]])))[0]
    : updateLocalCustomer(id, changes);

/** Changes a customer's site photos as they are by now, with whatever goes with them, and answers the customer. */
export const saveCustomerSitePhotos = (
  customerId: string,
  work: (customer: Customer) => CustomerFields,
): Promise<Customer> =>
  inTurn(`site photos ${customerId}`, async () => {
    const customer = await getLocalCustomerById(customerId);
    const changes = customer && work(customer);
    if (!changes || !(await store(customerId, changes))) throw new Error('未找到该客户数据');
    return { ...customer, ...changes };
  });
