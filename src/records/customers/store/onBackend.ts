import { mapInPool } from '@/core/lib/async';
import { fetchNetCustomersCached, netCustomersCacheKey } from '@/records/base/answers/networkListCache';
import type { Customer } from '@/records/base/types';

import { normNetCustomer } from '../customerMapping';
import { listNetCustomers, type NetCustomerFilters, type NetCustomerPage } from '../networkCustomers';
import { answeredCustomers, answeredOnMap } from './answered';

/** Large enough that a whole list takes few requests. */
const PAGE_SIZE = 500;
/** Enough to use a line on which each takes its time. */
const PAGES_AT_ONCE = 4;

/** All of the backend's customers that match, shared with whoever asks within moments. Not to be changed. */
export function listAllNetCustomers(filters: NetCustomerFilters = {}): Promise<readonly Customer[]> {
  const { map, ...narrowing } = filters;
  return fetchNetCustomersCached(netCustomersCacheKey({ ...filters }), async () => {
    const remember = (map ? answeredOnMap : answeredCustomers).expect();
    const found = new Map<string, Customer>();
    const read = (page: number) => listNetCustomers({ page, pageSize: PAGE_SIZE, ...filters });
    let total = 0;
    const add = (answer: NetCustomerPage) => {
      total = answer?.total ?? 0;
      for (const customer of answer?.customers ?? [])
        if (!found.has(customer.id)) found.set(customer.id, normNetCustomer(customer));
    };
    add(await read(1));
    if (!filters.page && found.size > 0 && found.size < total) {
      const others = Array.from({ length: Math.ceil(total / found.size) - 1 }, (_, at) => at + 2);
      // The line has just carried the first: one that is lost need not cost them all.
      const pages = await mapInPool(others, PAGES_AT_ONCE, (page) => read(page).catch(() => read(page)));
      pages.forEach(add);
      // What was changed or made meanwhile stands at the front, and has moved others on, perhaps to a new last page.
      for (const page of [1, others.length + 2]) if (found.size < total) add(await read(page));
    }
    const customers = [...found.values()];
    remember(customers, { areAll: !Object.values(narrowing).some(Boolean) });
    return customers;
  });
}
