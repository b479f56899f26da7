import { timeOf } from '@/core/lib/moments';
import { jsonList } from '@/core/storage/jsonEntry';
import { hasValue, trimmedText } from '@/records/base/fields';
import { clearNetCustomersCache } from '@/records/base/networkListCache';
import type { NetCustomer, NetCustomerBody } from '@/records/base/types';
import { signedInAccount } from '@/records/queue';

import { denormNetCustomer } from './customerMapping';
import { createNetCustomer, listNetCustomers } from './networkCustomers';

/**
 * The backend makes a customer as often as it is sent. One whose answer was lost is known again by its values, its
 * owner and its time; in any doubt it counts as not there, for a second one does less harm than none.
 */

/** The last customers made from this phone: each stands for one save, also where another save reads the same. */
const heard = jsonList<string>('customer_ids_heard', { unreadableIsEmpty: true });
const MOST_HEARD = 200;

/** The wait for the answer, and what the two clocks may differ by. */
const LEEWAY_MS = 10 * 60_000;
const MOST_NAMESAKES = 100;

/** The backend sets or rewrites them. */
const NOT_COMPARED = ['createdBy', 'lastEditedBy', 'ownerUserId', 'sitePhotos'];
/** It looks them up for a customer that came without. */
const FILLED_LATER = ['lat', 'lng'];

async function noteHeard(id: string): Promise<void> {
  await heard
    .change((ids) => [id, ...ids].slice(0, MOST_HEARD))
    .catch((error: unknown) => console.warn('[pendingCustomerSync] 客户编号未能保存:', error));
}

export async function makeCustomer(body: NetCustomerBody): Promise<NetCustomer> {
  const customer = await createNetCustomer(body);
  if (customer?.id) await noteHeard(customer.id);
  return customer;
}

const valuesOf = (fields: NetCustomerBody): NetCustomerBody =>
  denormNetCustomer(Object.fromEntries(Object.entries(fields).filter(([, value]) => hasValue(value))));

function readsLike(customer: NetCustomer, body: NetCustomerBody): boolean {
  const [stored, sent] = [valuesOf(customer), valuesOf(body)];
  return Object.keys({ ...stored, ...sent })
    .filter((field) => !NOT_COMPARED.includes(field) && (field in sent || !FILLED_LATER.includes(field)))
    .every((field) => String(stored[field] ?? '').trim() === String(sent[field] ?? '').trim());
}

/** The id of the customer that this body has made around `time` or later. Fails when the backend cannot be asked. */
export async function findArrivedCustomer(body: NetCustomerBody, time: string): Promise<string | undefined> {
  const keyword = trimmedText(body.shopSignName);
  if (!keyword) return undefined;
  const page = await listNetCustomers({ keyword, pageSize: MOST_NAMESAKES });
  const [taken, account] = await Promise.all([heard.readStrict(), signedInAccount()]);
  const arrived = page?.customers?.find(
    (customer) =>
      !taken.includes(customer.id) &&
      String(customer.ownerUserId) === String(body.ownerUserId ?? account) &&
      timeOf(customer.createdAt) >= timeOf(time) - LEEWAY_MS &&
      readsLike(customer, body),
  );
  if (!arrived) return undefined;
  await noteHeard(arrived.id);
  clearNetCustomersCache();
  return arrived.id;
}
