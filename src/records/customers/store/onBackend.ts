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
    const totals: number[] = [];
    const isShort = () => found.size < Math.max(...totals);
    const add = (answer: NetCustomerPage) => {
      totals.push(answer?.total ?? 0);
      for (const customer of answer?.customers ?? [])
        if (!found.has(customer.id)) found.set(customer.id, normNetCustomer(customer));
    };
    add(await read(1));
    if (!filters.page && found.size > 0 && isShort()) {
      const others = Array.from({ length: Math.ceil(totals[0]! / found.size) - 1 }, (_, at) => at + 2);
      // The line has just carried the first: one that is lost need not cost them all.
      const readOthers = () => mapInPool(others, PAGES_AT_ONCE, (page) => read(page).catch(() => read(page)));
      (await readOthers()).forEach(add);
      // What was changed or made meanwhile stands at the front, and has moved others on, perhaps to a new last page.
      for (const page of [1, others.length + 2]) if (isShort()) add(await read(page));
      // What was deleted has moved others up, onto pages that were read before.
      if (isShort() && new Set(totals).size > 1) (await readOthers()).forEach(add);
    }
    const customers = [...found.values()];
    remember(customers, { areAll: !Object.values(narrowing).some(Boolean) });
    return customers;
  });
}
