import { getAppMode } from '@/core/session/connectionMode';
import type { Customer, CustomerFields } from '@/records/base/types';
import {
  isPendingId,
  makesRecord,
  type Part,
  presentId,
  recordIdsRead,
  registerPart,
  type Save,
} from '@/records/queue';

import { noteVisitsGoneWith } from './onBackend/answeredVisits';
import { batchDeleteNetCustomers, deleteNetCustomer } from './onBackend/networkCustomers';
import { changeAtOnce, flushPendingCustomerOps, pendingCustomers } from './onBackend/pendingQueue';
import { type CustomerOrder, placeOrder, placeOrders, type SentOrder } from './onBackend/saving';
import { addOnPhone, patchLocalCustomers, removeOnPhone, removeRows } from './onPhone/customers';
import { isLocalOnlyId, isUnsentId } from './onPhone/origin';
import { readLocalCustomersRaw } from './onPhone/storedList';
import { removeVisitListsOf } from './onPhone/visitStores';

/** Answers the stored customer with its new id. Offered to features; these call `saveVisitedCustomer`. */
export const addLocalCustomer = async (customer: CustomerFields): Promise<Customer> =>
  (await getAppMode()) === 'offline'
    ? (await addOnPhone([customer]))[0]!
    : (await placeOrder({ id: null, fields: customer })).customer;

/** Many at once, for imports: one write. Those before the first that is refused are added. */
export async function addLocalCustomers(customers: readonly CustomerFields[]): Promise<Customer[]> {
  if ((await getAppMode()) === 'offline') return addOnPhone(customers);
  const sent = await placeOrders(customers.map((fields) => ({ id: null, fields })));
  const refused = sent.find(({ refusal }) => refusal);
  if (refused) throw refused.refusal!;
  return sent.map(({ customer }) => customer);
}

/**
 * Changes only what the changes name; null and empty text clear a field. Offline an unknown id gives null. In the
 * network edition the answer has the backend's id, also where a draft has been completed by this.
 */
export async function updateLocalCustomer(id: string, changes: CustomerFields): Promise<Customer | null> {
  if ((await getAppMode()) === 'offline')
    return (await patchLocalCustomers(new Map([[id, changes]])))[0] ?? null;
  return (await saveInNetwork({ id, fields: changes, isCorrection: true })).customer;
}

/**
 * Changes some fields of a customer and answers it; nothing when there is none. A draft of the network edition stays
 * one: an update would complete it.
 */
export async function patchCustomerFields(
  id: string,
  changes: CustomerFields,
): Promise<Customer | null | undefined> {
  if (!isLocalOnlyId(id)) return updateLocalCustomer(id, changes);
  const [patched] = await patchLocalCustomers(new Map([[id, changes]]));
  return patched;
}

/**
 * Where the address lies, as it was found: stored at once or not at all, since the customer may have another address by
 * the time that a waiting save arrives.
 */
export async function placeLocalCustomer(
  given: string,
  position: { latitude: number; longitude: number },
): Promise<void> {
  await recordIdsRead();
  const id = presentId(given);
  if ((await getAppMode()) === 'offline') await patchLocalCustomers(new Map([[id, position]]));
  else if (!isUnsentId(id)) await changeAtOnce(id, position);
}

/** Saves a customer by any of his ids: a draft is completed, and a refused new customer takes the changes in. */
export async function saveInNetwork(order: CustomerOrder): Promise<SentOrder> {
  await recordIdsRead();
  const id = order.id && presentId(order.id);
  if (id === null) return placeOrder(order);
  if (isLocalOnlyId(id)) return completeDraft({ ...order, id });
  const isIt = (save: Save) => save.id === id && makesRecord(save);
  const isWaiting = isPendingId(id) && (await pendingCustomers.listStrict(isIt)).length > 0;
  if (!isWaiting && isPendingId(presentId(id))) throw new Error('未找到该客户数据');
  return placeOrder({ ...order, id });
}

/** A store whose records name a draft, which has another id once it is completed. */
interface DraftFollower {
  /** They go with the save that completes it. */
  partsFor(draftId: string, customer: CustomerFields): Promise<Part[]>;
  /** What is left to do once the save is stored: nobody waits for it, and a failure undoes nothing. */
  follow(draftId: string, customer: Customer): Promise<void>;
}

const draftFollowers: DraftFollower[] = [];

export const onDraftCompleted = (follower: DraftFollower): void => void draftFollowers.push(follower);

/** They go before the form's `own` parts, which may take out a bill that was added to the draft. */
export async function withFollowing(
  draftId: string,
  customer: CustomerFields,
  own: readonly Part[] = [],
): Promise<Part[]> {
  const parts: Part[] = [];
  for (const { partsFor } of draftFollowers) {
    parts.push(
      ...(await partsFor(draftId, customer).catch((error: unknown) => {
        console.warn('[Draft] Not followed:', error);
        return [];
      })),
    );
  }
  return [...parts, ...own];
}

/**
 * For an app that ends before the draft is removed: it would be completed a second time. It goes behind the files, as a
 * draft may hold nothing else: its form is still open when they are refused.
 */
const DRAFT_PART = 'completedDraft';

registerPart(DRAFT_PART, { isFile: true, send: ({ part }) => removeDraft(part.key) });

/** To who visits the draft of a new customer, which the backend doesn't know. */
export const NOT_VISITED_YET = '该客户还是暂存，请先填完并保存，再添加拜访';

/** A draft of an existing customer changes that customer; any other becomes a new one. */
async function completeDraft(order: CustomerOrder & { id: string }): Promise<SentOrder> {
  const { id, fields, isVisitFirst } = order;
  // A customer would be made of what the visit tells alone, and the draft be gone.
  if (isVisitFirst) throw new Error(NOT_VISITED_YET);
  const draft = (await readLocalCustomersRaw()).find((row) => row.id === id);
  const own = [...(order.parts ?? []), { kind: DRAFT_PART, key: id, data: {} }];
  const parts = await withFollowing(id, { ...draft, ...fields }, own);
  const completing = { ...order, parts, draft: id };
  const sent = draft?.draft_of
    ? await saveInNetwork({ ...completing, id: draft.draft_of })
    : await placeOrder({ ...completing, id: null, fields: { ...fields, isDraft: false } });
  await dropDraft(id, sent.customer);
  return sent;
}

const removeDraft = (id: string): Promise<void> =>
  removeRows([id]).then(
    () => undefined,
    (error: unknown) => console.error('[Draft] Failed to remove draft customer:', error),
  );

/** Once the draft is the customer, or its changes are that customer's. */
export async function dropDraft(id: string, customer: Customer): Promise<void> {
  await removeDraft(id);
  for (const { follow } of draftFollowers)
    follow(id, customer).catch((error: unknown) => console.warn('[Draft] Not followed:', error));
}

/**
 * The record and its visits alone: screens delete through `records/removal`. Tells whether it was there. A refusal of the
 * backend is an error with its text.
 */
export async function deleteLocalCustomer(id: string): Promise<boolean> {
  if (isLocalOnlyId(id) || (await getAppMode()) === 'offline') return (await removeOnPhone([id])) > 0;
  if (await pendingCustomers.dropCreate(id)) {
    noteVisitsGoneWith([id]);
    // A new customer whose answer was lost may be on the backend, where colleagues would call him.
    void flushPendingCustomerOps();
    return true;
  }
  const present = presentId(id);
  if (isPendingId(present)) return false;
  await deleteNetCustomer(present);
  await forgetDeleted([present]);
  return true;
}

/** Their visits are gone, too. A change that still waits for them would be refused, and its user asked about it. */
async function forgetDeleted(ids: readonly string[]): Promise<void> {
  noteVisitsGoneWith(ids);
  const gone = new Set(ids);
  await pendingCustomers.drop((save) => gone.has(presentId(save.id))).catch(() => undefined);
}

/**
 * Answers how many were deleted; when the backend refused some, the call fails and says so. Either way `onGone` has
 * heard of those that are gone.
 */
export async function batchDeleteLocalCustomers(
  ids: readonly string[],
  onGone?: (ids: readonly string[]) => void,
): Promise<number> {
  if ((await getAppMode()) === 'offline') {
    const removed = await removeOnPhone(ids);
    onGone?.(ids);
    return removed;
  }

  const onPhone = ids.filter(isLocalOnlyId);
  let count = await removeRows(onPhone);
  onGone?.(onPhone);
  await removeVisitListsOf(onPhone).catch(() => undefined);

  const onBackend: string[] = [];
  for (const id of ids.filter((other) => !isLocalOnlyId(other))) {
    if (await pendingCustomers.dropCreate(id)) {
      noteVisitsGoneWith([id]);
      onGone?.([id]);
      count++;
    } else if (!isPendingId(presentId(id))) onBackend.push(presentId(id));
  }
  if (onBackend.length === 0) return count;

  const { deleted, failed } = await batchDeleteNetCustomers(onBackend);
  onGone?.(deleted);
  await forgetDeleted(deleted);
  count += deleted.length;
  if (failed.length === 0) return count;
  const refused = `${failed.length} 条无权限或不存在`;
  throw new Error(count === 0 ? `删除失败：${refused}` : `已删除 ${count} 条，${refused}`);
}
