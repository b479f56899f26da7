import { presentAccount } from '@/core/session/account';
import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import { hasValue, trimmedText } from '@/records/base/fields';
import type { NetCustomer, NetCustomerBody } from '@/records/base/types';
import { mayComeFrom } from '@/records/queue';

import { answeredCustomers } from './answered';
import { denormNetCustomer, normNetCustomer } from './customerMapping';
import { listNetCustomers } from './networkCustomers';

/**
 * The backend makes a customer as often as it is sent. One whose answer was lost is known again by its values, its
 * owner and its time; in any doubt it counts as not there, for a second one does less harm than none.
 */
const MOST_NAMESAKES = 100;

/** The backend sets or rewrites them. */
const NOT_COMPARED = ['createdBy', 'lastEditedBy', 'ownerUserId', 'sitePhotos'];
const valuesOf = (fields: NetCustomerBody): NetCustomerBody =>
  denormNetCustomer(Object.fromEntries(Object.entries(fields).filter(([, value]) => hasValue(value))));

/** The backend looks them up for a customer that came without. */
const FILLED_LATER = ['lat', 'lng'];

/** A colleague may have filled in more since. */
function readsLike(customer: NetCustomer, body: NetCustomerBody): boolean {
  const [stored, sent] = [valuesOf(customer), valuesOf(body)];
  return Object.keys(sent)
    .filter((field) => !NOT_COMPARED.includes(field))
    .every((field) => String(stored[field] ?? '').trim() === String(sent[field] ?? '').trim());
}

/** Whether this customer of the backend is what a save of that time has made. */
export function isCopy(customer: NetCustomer, body: NetCustomerBody, time: string, account: string): boolean {
  const { id, ownerUserId: by, createdAt: at } = customer;
  return mayComeFrom({ id, by, at }, time, body.ownerUserId ?? account) && readsLike(customer, body);
}

/** Whether it holds what was never sent: others may have worked on it, or it is another one. */
const hasMore = (customer: NetCustomer, body: NetCustomerBody): boolean =>
  Object.keys(valuesOf(customer)).some(
    (field) => !(field in valuesOf(body)) && !NOT_COMPARED.includes(field) && !FILLED_LATER.includes(field),
  );

/** The id of the customer that this body has made. Fails when the backend cannot be asked. */
export async function findCopy(
  body: NetCustomerBody,
  time: string,
  { isUntouched = false } = {},
): Promise<string | undefined> {
  const keyword = trimmedText(body.shopSignName);
  if (!keyword) return undefined;
  const remember = answeredCustomers.expectWritten();
  const page = await listNetCustomers({ keyword, pageSize: MOST_NAMESAKES });
  const account = await presentAccount();
  const copy = page?.customers?.find(
    (customer) => isCopy(customer, body, time, account) && !(isUntouched && hasMore(customer, body)),
  );
  if (!copy) return undefined;
  // The customer leaves the queue next, and would vanish from a list that was read before he arrived.
  clearNetCustomersCache();
  remember(normNetCustomer(copy));
  return copy.id;
}
