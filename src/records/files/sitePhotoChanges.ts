import { inTurn } from '@/core/lib/async';
import type { Customer, CustomerFields } from '@/records/base/types';
import { getLocalCustomerById, patchCustomerFields } from '@/records/customers';

/** Changes a customer's site photos as they are by now, with whatever goes with them, and answers the customer. */
export const saveCustomerSitePhotos = (
  customerId: string,
  work: (customer: Customer) => CustomerFields,
): Promise<Customer> =>
  inTurn(`site photos ${customerId}`, async () => {
    const customer = await getLocalCustomerById(customerId);
    const changes = customer && work(customer);
    if (!changes || !(await patchCustomerFields(customerId, changes))) throw new Error('未找到该客户数据');
    return { ...customer, ...changes };
  });
