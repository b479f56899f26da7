import { fetchNetCustomersCached, netCustomersCacheKey } from '@/records/base/answers/networkListCache';
import { readAllPages } from '@/records/base/pages';
import type { Customer } from '@/records/base/types';

import { customerCache, mapCustomerCache } from './customerCache';
import { normNetCustomer } from './customerMapping';
import { listNetCustomers, type NetCustomerFilters } from './networkCustomers';

/** Number of customers on a page, large enough that a whole list takes few requests. */
const PAGE_SIZE = 500;

/**
 * Returns all matching customers on the backend. Calls within a few seconds share the result, so don't modify
 * it.
 */
export function listAllNetCustomers(filters: NetCustomerFilters = {}): Promise<readonly Customer[]> {
  const { map, ...narrowing } = filters;
  return fetchNetCustomersCached(netCustomersCacheKey({ ...filters }), async () => {
    const remember = (map ? mapCustomerCache : customerCache).expect();
    const customers = await readAllPages(async (page) => {
      const answer = await listNetCustomers({ page, pageSize: PAGE_SIZE, ...filters });
      const items = (answer?.customers ?? []).map(normNetCustomer);
      return { items, total: filters.page ? 0 : (answer?.total ?? 0) };
    });
    remember(customers, { areAll: !Object.values(narrowing).some(Boolean) });
    return customers;
  });
}
