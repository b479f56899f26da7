import { withoutSealed } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';

import * as stored from './reading';

/**
 * Reads customers for display: values that can't be decrypted are empty. Forms, merges and backups write back
 * what they have read, so they use `storedCustomers`, which keeps the encrypted values.
 */
const withEach =
  <Asked extends unknown[]>(read: (...asked: Asked) => Promise<Customer[]>) =>
  async (...asked: Asked): Promise<Customer[]> =>
    (await read(...asked)).map(withoutSealed);

const withOne =
  <Asked extends unknown[], Found extends Customer | null>(read: (...asked: Asked) => Promise<Found>) =>
  async (...asked: Asked): Promise<Found> => {
    const customer = await read(...asked);
    return customer && withoutSealed(customer);
  };

export const getLocalCustomers = withEach(stored.getLocalCustomers);
export const readAllCustomers = withEach(stored.readAllCustomers);
/** Offered to features; none calls it. */
export const searchLocalCustomers = withEach(stored.searchLocalCustomers);
export const getLocalCustomer = withOne(stored.getLocalCustomer);
export const getLocalCustomerById = withOne(stored.getLocalCustomerById);

export async function readCustomer(...asked: Parameters<typeof stored.readCustomer>) {
  const { customer, ...rest } = await stored.readCustomer(...asked);
  return { ...rest, customer: customer && withoutSealed(customer) };
}

export async function readCustomerList(...asked: Parameters<typeof stored.readCustomerList>) {
  const { customers, ...rest } = await stored.readCustomerList(...asked);
  return { ...rest, customers: customers.map(withoutSealed) };
}
