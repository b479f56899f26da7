import { getAppMode } from '@/core/session/connectionMode';
import type { Customer, CustomerFields } from '@/records/base/types';
import {
  isPendingId,
  createsRecord,
  type Part,
  presentId,
  recordIdsRead,
  registerPart,
  type Save,
} from '@/records/queue';

import { noteVisitsGoneWith } from './onBackend/visitCache';
import { batchDeleteNetCustomers, deleteNetCustomer } from './onBackend/networkCustomers';
import { flushPendingCustomerOps, pendingCustomers, updateWithoutQueue } from './onBackend/pendingQueue';
import {
  type CustomerSaveRequest,
  type CustomerSaveResult,
  submitCustomerSave,
  submitCustomerSaves,
} from './onBackend/saving';
import { addOnPhone, patchCustomersOnPhone, removeOnPhone, removeRows } from './onPhone/customers';
import { isLocalOnlyId, isUnsentId } from './onPhone/origin';
import { readLocalCustomersRaw } from './onPhone/storedList';
import { removeVisitListsOf } from './onPhone/visitStores';

/**
 * Returns the stored customer with its new id. Offered to features, which call `saveVisitedCustomer` instead.
 */
export const addLocalCustomer = async (customer: CustomerFields): Promise<Customer> =>
  (await getAppMode()) === 'offline'
    ? (await addOnPhone([customer]))[0]!
    : (await submitCustomerSave({ id: null, fields: customer })).customer;

/** Adds many customers in one write, for imports. If one is refused, those before it are added nevertheless. */
export async function addLocalCustomers(customers: readonly CustomerFields[]): Promise<Customer[]> {
  if ((await getAppMode()) === 'offline') return addOnPhone(customers);
  const results = await submitCustomerSaves(customers.map((fields) => ({ id: null, fields })));
  const refused = results.find(({ refusal }) => refusal);
  if (refused) throw refused.refusal!;
  return results.map(({ customer }) => customer);
}

/**
 * Changes only the given fields; null and empty text clear a field. Offline, returns null for an unknown id. In
 * the network edition, the returned customer has the backend's id, even if this has completed a draft.
 */
export async function updateLocalCustomer(id: string, changes: CustomerFields): Promise<Customer | null> {
  if ((await getAppMode()) === 'offline')
    return (await patchCustomersOnPhone(new Map([[id, changes]])))[0] ?? null;
  return (await saveInNetwork({ id, fields: changes, reportsRefusal: true })).customer;
}

/**
 * Changes some fields of a customer and returns it, or nothing if there is none. In the network edition a draft
 * stays a draft, while `updateLocalCustomer` would complete it.
 */
export async function patchCustomerFields(
  id: string,
  changes: CustomerFields,
): Promise<Customer | null | undefined> {
  if (!isLocalOnlyId(id)) return updateLocalCustomer(id, changes);
  const [patched] = await patchCustomersOnPhone(new Map([[id, changes]]));
  return patched;
}

/**
 * Stores the position that was found for a customer's address, at once or not at all: by the time a waiting
 * save is sent, the customer may have another address.
 */
export async function placeLocalCustomer(
  given: string,
  position: { latitude: number; longitude: number },
): Promise<void> {
  await recordIdsRead();
  const id = presentId(given);
  if ((await getAppMode()) === 'offline') await patchCustomersOnPhone(new Map([[id, position]]));
  else if (!isUnsentId(id)) await updateWithoutQueue(id, position);
}

/**
 * Saves a customer by any of its ids. A draft is completed. A new customer that the backend has refused is sent
 * again with the changes.
 */
export async function saveInNetwork(request: CustomerSaveRequest): Promise<CustomerSaveResult> {
  await recordIdsRead();
  const id = request.id && presentId(request.id);
  if (id === null) return submitCustomerSave(request);
  if (isLocalOnlyId(id)) return completeDraft({ ...request, id });
  const isIt = (save: Save) => save.id === id && createsRecord(save);
  const isWaiting = isPendingId(id) && (await pendingCustomers.listStrict(isIt)).length > 0;
  if (!isWaiting && isPendingId(presentId(id))) throw new Error('未找到该客户数据');
  return submitCustomerSave({ ...request, id });
}

/** A store whose records refer to a draft. When the draft is completed, the customer gets another id. */
interface DraftFollower {
  /** Returns the parts to send along with the save that completes the draft. */
  partsFor(draftId: string, customer: CustomerFields): Promise<Part[]>;
  /** Does the remaining work once the save is stored. Nothing waits for it, and a failure undoes nothing. */
  follow(draftId: string, customer: Customer): Promise<void>;
}

const draftFollowers: DraftFollower[] = [];

export const onDraftCompleted = (follower: DraftFollower): void => void draftFollowers.push(follower);

/**
 * Collects the parts of the draft's followers. They come before the form's `own` parts, which may remove a bill
 * that was added to the draft.
 */
export async function withDraftParts(
  draftId: string,
  customer: CustomerFields,
  own: readonly Part[] = [],
): Promise<Part[]> {
  const parts: Part[] = [];
  for (const { partsFor } of draftFollowers) {
    parts.push(
      ...(await partsFor(draftId, customer).catch((error: unknown) => {
        console.warn('[Draft] Follower failed:', error);
        return [];
      })),
    );
  }
  return [...parts, ...own];
}

/**
 * Removes a draft with the save that completes it. Otherwise, if the app ends before `dropDraft` runs, the
 * draft could be completed a second time. It is sent after the files, because a draft may contain nothing else,
 * and its form stays open if they are refused.
 */
const DRAFT_PART = 'completedDraft';

registerPart(DRAFT_PART, { isFile: true, send: ({ part }) => removeDraft(part.key) });

/** Shown to a user who adds a visit to the draft of a new customer, which the backend doesn't know. */
export const NOT_VISITED_YET = '该客户还是暂存，请先填完并保存，再添加拜访';

/**
 * Saves a draft. If it belongs to an existing customer, it changes that one; otherwise it becomes a new
 * customer.
 */
async function completeDraft(request: CustomerSaveRequest & { id: string }): Promise<CustomerSaveResult> {
  const { id, fields, isVisitFirst } = request;
  // The customer would be created from the visit's data alone, and the draft would be lost.
  if (isVisitFirst) throw new Error(NOT_VISITED_YET);
  const draft = (await readLocalCustomersRaw()).find((row) => row.id === id);
  const own = [...(request.parts ?? []), { kind: DRAFT_PART, key: id, data: {} }];
  const parts = await withDraftParts(id, { ...draft, ...fields }, own);
  const completing = { ...request, parts, draft: id };
  const result = draft?.draft_of
    ? await saveInNetwork({ ...completing, id: draft.draft_of })
    : await submitCustomerSave({ ...completing, id: null, fields: { ...fields, isDraft: false } });
  await dropDraft(id, result.customer);
  return result;
}

const removeDraft = (id: string): Promise<void> =>
  removeRows([id]).then(
    () => undefined,
    (error: unknown) => console.error('[Draft] Failed to remove draft customer:', error),
  );

/** Removes a draft once its contents are saved in the customer. */
export async function dropDraft(id: string, customer: Customer): Promise<void> {
  await removeDraft(id);
  for (const { follow } of draftFollowers)
    follow(id, customer).catch((error: unknown) => console.warn('[Draft] Follower failed:', error));
}

/**
 * Deletes only the record and its visits; screens delete through `records/removal`. Returns whether it existed.
 * If the backend refuses, this fails with its reason.
 */
export async function deleteLocalCustomer(id: string): Promise<boolean> {
  if (isLocalOnlyId(id) || (await getAppMode()) === 'offline') return (await removeOnPhone([id])) > 0;
  if (await pendingCustomers.dropCreate(id)) {
    noteVisitsGoneWith([id]);
    // The deletion is sent at once: if the answer to the creation was lost, the customer may be on the backend,
    // where a colleague could see and call it.
    void flushPendingCustomerOps();
    return true;
  }
  const present = presentId(id);
  if (isPendingId(present)) return false;
  await deleteNetCustomer(present);
  await forgetDeleted([present]);
  return true;
}

/**
 * Removes cached visits and unsent changes of deleted customers. The backend would refuse such a change, and
 * the user would be asked about it.
 */
async function forgetDeleted(ids: readonly string[]): Promise<void> {
  noteVisitsGoneWith(ids);
  const gone = new Set(ids);
  await pendingCustomers.drop((save) => gone.has(presentId(save.id))).catch(() => undefined);
}

/**
 * Deletes several customers and returns how many were deleted. Fails with a message if the backend refuses
 * some. In any case, `onGone` gets the ids of those that are deleted.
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
