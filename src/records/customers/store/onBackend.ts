import { fetchNetCustomersCached, netCustomersCacheKey } from '@/records/base/answers/networkListCache';
import type { Customer } from '@/records/base/types';

import { normNetCustomer } from '../customerMapping';
import { listNetCustomers, type NetCustomerFilters } from '../networkCustomers';
import { answeredCustomers, answeredOnMap } from './answered';

/** Large enough that a whole list takes few requests. */
const PAGE_SIZE = 500;

/** All of the backend's customers that match, shared with whoever asks within moments. Not to be changed. */
export function listAllNetCustomers(filters: NetCustomerFilters = {}): Promise<readonly Customer[]> {
  const { map, ...narrowing } = filters;
  return fetchNetCustomersCached(netCustomersCacheKey({ ...filters }), async () => {
    const remember = (map ? answeredOnMap : answeredCustomers).expect();
    // A customer changed while the pages are read moves to the front and would come twice.
    const found = new Map<string, Customer>();
    for (let page = 1; ; page++) {
      const answer = await listNetCustomers({ page, pageSize: PAGE_SIZE, ...filters });
      const customers = answer?.customers ?? [];
      for (const customer of customers)
        if (!found.has(customer.id)) found.set(customer.id, normNetCustomer(customer));
      if (customers.length === 0 || found.size >= (answer?.total ?? 0) || filters.page) break;
    }
    const customers = [...found.values()];
    remember(customers, { areAll: !Object.values(narrowing).some(Boolean) });
    return customers;
  });
}
