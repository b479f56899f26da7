import { currentAccount } from '@/core/session/account';
import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import { hasValue, trimmedText } from '@/records/base/fields';
import type { NetCustomer, NetCustomerBody } from '@/records/base/types';
import { mayComeFrom } from '@/records/queue';

import { customerCache } from './customerCache';
import { denormNetCustomer, normNetCustomer } from './customerMapping';
import { listNetCustomers } from './networkCustomers';

/**
 * The backend creates a customer each time it receives one. If the answer was lost, the customer is therefore
 * looked for by values, owner and time before it is sent again. In doubt it counts as missing, since a
 * duplicate does less harm than a lost customer.
 */
const MOST_NAMESAKES = 100;

/** Fields that the backend sets or changes by itself. */
const NOT_COMPARED = ['createdBy', 'lastEditedBy', 'ownerUserId', 'sitePhotos'];
const valuesOf = (fields: NetCustomerBody): NetCustomerBody =>
  denormNetCustomer(Object.fromEntries(Object.entries(fields).filter(([, value]) => hasValue(value))));

/** Fields that the backend looks up if a customer is sent without them. */
const FILLED_LATER = ['lat', 'lng'];

/** Tells whether the customer has all values that were sent. A colleague may have added others since. */
function readsLike(customer: NetCustomer, body: NetCustomerBody): boolean {
  const [stored, sent] = [valuesOf(customer), valuesOf(body)];
  return Object.keys(sent)
    .filter((field) => !NOT_COMPARED.includes(field))
    .every((field) => String(stored[field] ?? '').trim() === String(sent[field] ?? '').trim());
}

/**
 * Tells whether this customer on the backend may have been created by a save with this body, time and account.
 */
export function isCopy(customer: NetCustomer, body: NetCustomerBody, time: string, account: string): boolean {
  const { id, ownerUserId: by, createdAt: at } = customer;
  return mayComeFrom({ id, by, at }, time, body.ownerUserId ?? account) && readsLike(customer, body);
}

/**
 * Tells whether the customer has values that were never sent. Then others may have worked on it, or it is a
 * different one.
 */
const hasMore = (customer: NetCustomer, body: NetCustomerBody): boolean =>
  Object.keys(valuesOf(customer)).some(
    (field) => !(field in valuesOf(body)) && !NOT_COMPARED.includes(field) && !FILLED_LATER.includes(field),
  );

/**
 * Returns the id of the customer that was created from this body, if there is one. Fails if the backend can't
 * be asked.
 */
export async function findCopy(
  body: NetCustomerBody,
  time: string,
  { isUnchanged = false } = {},
): Promise<string | undefined> {
  const keyword = trimmedText(body.shopSignName);
  if (!keyword) return undefined;
  const remember = customerCache.expectWritten();
  const page = await listNetCustomers({ keyword, pageSize: MOST_NAMESAKES });
  const account = await currentAccount();
  const copy = page?.customers?.find(
    (customer) => isCopy(customer, body, time, account) && !(isUnchanged && hasMore(customer, body)),
  );
  if (!copy) return undefined;
  // The customer is about to leave the queue, and would be missing from a list that was loaded before it
  // arrived.
  clearNetCustomersCache();
  remember(normNetCustomer(copy));
  return copy.id;
}
