import { makeId } from '@/core/lib/ids';
import { customerFields, namesOf } from '@/records/base/customerFields';
import { givenFields, trimmedText } from '@/records/base/fields';
import { isRemoteAddress, readSitePhotos, writeSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFields, VisitFields } from '@/records/base/types';
import {
  type Doubt,
  type NewSave,
  type Part,
  presentId,
  recordIdsRead,
  refuseSealedText,
  type Save,
  sendAgain,
  type Sent,
  storeAndSend,
} from '@/records/queue';

import { denormNetCustomer } from './customerMapping';
import {
  answers,
  CHANGE_PART,
  CREATE_PART,
  pendingCustomers,
  SITE_PHOTOS_PART,
  withoutOwnPhotos,
} from './pendingQueue';
import { answeredCustomer } from './store/answered';
import { visitParts } from './visits/parts';
import { withChanges } from './waiting';

/** Saves of the network edition: stored on the phone first, then sent. */

/** All that one press of a save button asks for a customer. */
export interface CustomerOrder {
  /** Null for a new one. */
  id: string | null;
  /** What messages call it. */
  name?: string;
  /** Of a new customer all fields, else what is to change. */
  fields?: CustomerFields;
  visits?: readonly VisitFields[];
  /** Files, bindings and marks that go with it. */
  parts?: readonly Part[];
  /** The form is about the visit: a refusal of it is one of the whole save. */
  isVisitFirst?: boolean;
  /** For a new customer: the same at every press of one form. */
  newId?: string;
  /** The draft that is completed by it. */
  draft?: string;
  /** What may speak against a new customer. */
  doubts?: readonly Doubt[];
  /** How long to wait for the backend, where it is not as with other saves. */
  patienceMs?: number;
}

export interface SentOrder extends Sent {
  customer: Customer;
  visitIds: string[];
}

const now = () => new Date().toISOString();
export const newCustomerId = (): string => makeId('pending', 9);

/** Photos of the phone follow the record. */
function photoPart(key: string, { site_photos, sitePhotos }: CustomerFields): Part[] {
  const own = readSitePhotos(site_photos ?? sitePhotos).filter((photo) => !isRemoteAddress(photo));
  if (own.length === 0) return [];
  return [{ kind: SITE_PHOTOS_PART, key: `photos_${key}`, data: { addresses: own } }];
}

/** The app writes them by itself, and photos are added and taken out one by one. */
const NOT_ENTERED: readonly string[] = ['created_by', 'last_edited_by', 'owner_user_id', 'site_photos'];
const ENTERED = new Set(
  customerFields.flatMap(([name]) => (NOT_ENTERED.includes(name) ? [] : namesOf(name))),
);

function answeredFields(id: string, changes: CustomerFields): Part['before'] {
  const known = answeredCustomer(id) as Record<string, unknown> | null;
  const names = Object.keys(changes).filter((name) => ENTERED.has(name));
  return known ? Object.fromEntries(names.map((name) => [name, known[name] ?? null])) : undefined;
}

function recordParts({ id, newId = newCustomerId(), fields = {} }: CustomerOrder): Part[] {
  if (id === null) {
    const body = denormNetCustomer(fields);
    refuseSealedText(body);
    return [{ kind: CREATE_PART, key: newId, data: withoutOwnPhotos(body) }, ...photoPart(newId, fields)];
  }
  const changes = givenFields(fields);
  if (Object.keys(changes).length === 0) return [];
  refuseSealedText(changes);
  const key = makeId('change', 9);
  const photos = photoPart(key, changes);
  // The list itself is changed by that part.
  const data = { ...changes };
  if (photos.length > 0) {
    for (const field of ['site_photos', 'sitePhotos'])
      if (field in data) data[field] = writeSitePhotos(readSitePhotos(data[field]).filter(isRemoteAddress));
  }
  return [{ kind: CHANGE_PART, key, data, before: answeredFields(presentId(id), data) }, ...photos];
}

/** A new customer as lists show it; its photos of the phone stand in their own part. */
function viewOf(fields: CustomerFields = {}): CustomerFields {
  const { site_photos, sitePhotos, ...view } = givenFields(fields);
  const photos = readSitePhotos(site_photos ?? sitePhotos).filter(isRemoteAddress);
  return { ...view, ...(photos.length > 0 && { site_photos: writeSitePhotos(photos) }) };
}

interface Prepared {
  save: NewSave;
  visitIds: string[];
}

function prepared(order: CustomerOrder): Prepared {
  const { visits = [], isVisitFirst, name, fields } = order;
  const own = recordParts(order);
  const id = order.id === null ? own[0]!.key : presentId(order.id);
  const entries = visits.map((visit) => visitParts(id, visit));
  const ofVisits = entries.flat();
  const others = order.parts ?? [];
  const parts = isVisitFirst ? [...ofVisits, ...others, ...own] : [...own, ...ofVisits, ...others];
  const time = now();
  // One that exists is kept as it is known: while the change waits, the phone shows the customer also after a restart.
  const view =
    order.id === null
      ? { ...viewOf(fields), id, createdAt: time, updatedAt: time }
      : (answeredCustomer(id) ?? undefined);
  const shop = trimmedText(
    name ?? fields?.shop_sign_name ?? fields?.shopSignName ?? (view as Customer | undefined)?.shop_sign_name,
  );
  return {
    save: { id, name: shop || undefined, time, parts, view, draft: order.draft },
    visitIds: entries.map(([visit]) => visit!.key),
  };
}

/**
 * Stores the orders in one write and sends them; waits three seconds for all of them at most. What the backend refuses of
 * the customer itself is in `refusal`, and is stored no more.
 */
export async function placeOrders(orders: readonly CustomerOrder[]): Promise<SentOrder[]> {
  await recordIdsRead();
  const all = orders.map(prepared);
  const sent = await storeAndSend(
    pendingCustomers,
    all.filter(({ save }) => save.parts.length > 0).map(({ save }) => save),
    orders[0]?.patienceMs,
    orders.flatMap(({ doubts = [] }) => doubts),
  );
  return all.map(({ save, visitIds }, index) => {
    const outcome = save.parts.length > 0 ? sent.shift()! : { isWaiting: false, failures: [] };
    const answer = save.parts.flatMap(({ key }) => answers.get(key) ?? []).at(-1);
    const { id, fields: given = {} } = orders[index]!;
    const fields = id === null ? save.view : { ...save.view, ...givenFields(given) };
    const customer: Customer = { ...fields, ...answer, id: presentId(save.id) };
    if (outcome.isWaiting) customer._pendingSync = true;
    return { ...outcome, customer, visitIds: visitIds.map(presentId) };
  });
}

/** A customer that the backend has refused to make takes the changes in, and is tried again with all that waits. */
export async function saveRefused(made: Save, order: CustomerOrder): Promise<SentOrder> {
  const fields = givenFields(order.fields ?? {});
  const hasPhotos = 'site_photos' in fields || 'sitePhotos' in fields;
  let view: Customer = { ...made.view, id: made.id };
  const visitIds: string[] = [];
  let added: readonly Part[] = [];
  const changed = (save: Save, taken: readonly Part[]): Save => {
    view = [...taken.map(({ data }) => data), fields].reduce(withChanges, view);
    const whole = { ...order, id: null, newId: made.id, fields: view, isVisitFirst: false };
    const { save: next, visitIds: newVisits } = prepared(whole);
    visitIds.push(...newVisits);
    added = next.parts.slice(1);
    const kept = save.parts.filter(
      ({ kind }) => kind !== CREATE_PART && !(hasPhotos && kind === SITE_PHOTOS_PART),
    );
    const [create, ...parts] = next.parts;
    return { ...save, ...next, parts: [create!, ...kept, ...parts] };
  };
  const isAdded = ({ key }: Part) => added.some((part) => part.key === key);
  const sent = await sendAgain(pendingCustomers, made.key, changed, ({ kind }) => kind === CHANGE_PART).catch(
    async (refusal: unknown) => {
      // The form is still open: its next press brings them again.
      await pendingCustomers.changeParts((part) => (isAdded(part) ? [] : part));
      throw refusal;
    },
  );
  return { ...sent, customer: { ...view, id: presentId(made.id) }, visitIds: visitIds.map(presentId) };
}

/** One order; a refusal of what it is about is an error with the backend's text. */
export async function placeOrder(order: CustomerOrder): Promise<SentOrder> {
  const [sent] = await placeOrders([order]);
  if (sent!.refusal) throw sent!.refusal;
  return sent!;
}
