import { delay } from '@/core/lib/async';
import { currentAccount } from '@/core/session/account';
import { keyValue } from '@/platform/keyValue';
import { isRemoteAddress, readSitePhotos, writeSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFields, NetCustomerBody } from '@/records/base/types';
import {
  type Body,
  type FlushResult,
  isPendingId,
  type Part,
  partOfOlder,
  presentId,
  registerPart,
  saveStore,
  sendFirst,
  sendWaiting,
} from '@/records/queue';

import { isUnsentId } from '../onPhone/origin';
import { comparison, fieldOf } from './comparison';
import { findCopy } from './copies';
import { netCustomerChanges, normNetCustomer } from './customerMapping';
import { createNetCustomer, deleteNetCustomer, updateNetCustomer } from './networkCustomers';

/**
 * The queue of saved customers and changes that haven't reached the backend yet. This module also sends the
 * customers themselves.
 */
const KEY = 'pending_customer_ops';

/** Returns the queue as stored, with the changes of all accounts. */
export const readPendingCustomersText = (): Promise<string | null> => keyValue.get(KEY);

export const CREATE_PART = 'customer';
export const CHANGE_PART = 'customerChange';
/** Adds photos to the customer's list as it is on the backend by then, and removes others from it. */
export const SITE_PHOTOS_PART = 'sitePhotos';

/** Creates the part that uploads photos from this phone. It is sent after the record. */
export function photoPart(key: string, { site_photos, sitePhotos }: CustomerFields): Part[] {
  const addresses = readSitePhotos(site_photos ?? sitePhotos).filter((photo) => !isRemoteAddress(photo));
  return addresses.length > 0 ? [{ kind: SITE_PHOTOS_PART, key: `photos_${key}`, data: { addresses } }] : [];
}

export const pendingCustomers = saveStore({
  key: KEY,
  tag: 'pendingCustomerSync',
  partsOfOlder: (older) => [
    partOfOlder(older, CREATE_PART, CHANGE_PART),
    ...photoPart(older.id, older.payload ?? {}),
  ],
});

/** Returns the ids of drafts whose save is waiting. They are only stored if the app ended during that save. */
export const completedDrafts = async (): Promise<ReadonlySet<string | undefined>> =>
  new Set((await pendingCustomers.list()).map(({ draft }) => draft));

/** Removes addresses of files on this phone, which mustn't reach the backend. */
export function withoutOwnPhotos(body: NetCustomerBody): NetCustomerBody {
  const photos = readSitePhotos(body.sitePhotos);
  const remote = photos.filter(isRemoteAddress);
  return remote.length === photos.length ? body : { ...body, sitePhotos: writeSitePhotos(remote) };
}

/** Returns the fields that differ from what was sent before. */
function changedSince(sent: Body, present: Body): Body {
  const isChanged = (name: string) => JSON.stringify(sent[name]) !== JSON.stringify(present[name]);
  const names = Object.keys({ ...sent, ...present }).filter(isChanged);
  return Object.fromEntries(names.map((name) => [name, present[name] ?? null]));
}

/** The backend's latest answers by part, for forms that wait for their save. */
export const answers = new Map<string, Customer>();
const MOST_ANSWERS = 20;

function keepAnswer(key: string, customer: Customer | undefined): string | undefined {
  if (!customer) return undefined;
  answers.set(key, customer);
  for (const oldest of answers.keys()) if (answers.size > MOST_ANSWERS) answers.delete(oldest);
  return customer.id;
}

registerPart(CREATE_PART, {
  isRecord: true,
  async send({ part: { key, data, sent }, time, mayBeDone, check }) {
    const body = withoutOwnPhotos(data);
    const before = withoutOwnPhotos(sent ?? data);
    const copy = mayBeDone ? await findCopy(before, time) : undefined;
    await check();
    if (!copy) return keepAnswer(key, normNetCustomer(await createNetCustomer(body)));
    const since = changedSince(before, body);
    if (Object.keys(since).length > 0) await updateNetCustomer(copy, since);
    return copy;
  },
  async undo({ part: { key, data, sent }, time, check }) {
    const present = presentId(key);
    const body = withoutOwnPhotos(sent ?? data);
    const copy = present === key ? await findCopy(body, time, { isUnchanged: true }) : present;
    await check();
    await deleteNetCustomer(copy ?? key);
  },
});

registerPart(CHANGE_PART, {
  target: () => 'customer',
  fieldOf,
  comparison,
  async send({ id, part: { key, data } }) {
    const customer = normNetCustomer(await updateNetCustomer(id, withoutOwnPhotos(netCustomerChanges(data))));
    if (!keepAnswer(key, customer)) return;
    // After a restart, a customer with unsent photos is shown from the copy in their save, so that has to be up
    // to date.
    await pendingCustomers.renewViews(customer, key).catch(() => undefined);
  },
});

/** Changes a customer without using the queue: the change is stored at once or not at all. */
export async function updateWithoutQueue(id: string, fields: CustomerFields): Promise<void> {
  const account = await currentAccount();
  await updateNetCustomer(id, netCustomerChanges(fields));
  await pendingCustomers.noteAccepted(id, { kind: CHANGE_PART, key: '', data: fields }, account);
}

export const flushPendingCustomerOps = (): Promise<FlushResult> => sendWaiting([pendingCustomers]);

const LONGEST_WAIT_MS = 10_000;

/**
 * Returns the backend's id of a customer, or null if there is none yet. If necessary, the customer is sent
 * first. After ten seconds this stops waiting, while the sending continues.
 */
export async function idOnBackend(id: string): Promise<string | null> {
  if (isPendingId(presentId(id)))
    await Promise.race([sendFirst(pendingCustomers, id), delay(LONGEST_WAIT_MS)]);
  return isUnsentId(presentId(id)) ? null : presentId(id);
}

export const getPendingCount = async (): Promise<number> => (await pendingCustomers.listWaiting()).length;
