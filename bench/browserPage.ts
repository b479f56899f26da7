import {
  changeLocalCustomers,
  readLocalCustomersCopy,
  writeLocalCustomersRaw,
} from '@/records/customers/onPhone/storedList';

import { median, timed } from './figures';
import { customer, floor, many } from './phoneCustomers';

/** Functions that `recordsBrowser.bench.ts` calls in the page, each after a fresh load. */
export const fill = (count: number) => writeLocalCustomersRaw(many(count, customer));

export const measureFloor = () => timed(floor, 1).then(median);

export async function measureList(): Promise<{ first: number; warm: number; changed: number }> {
  const changeOne = () =>
    changeLocalCustomers(([first, ...others]) => [{ ...first!, phone: String(Math.random()) }, ...others]);
  return {
    first: median(await timed(readLocalCustomersCopy, 1)),
    warm: median(await timed(readLocalCustomersCopy)),
    changed: median(await timed(changeOne)),
  };
}
