import { makeId } from '@/core/lib/ids';
import { givenFields } from '@/records/base/fields';
import type { Customer, CustomerFields, NetCustomerBody } from '@/records/base/types';
import { inRecordTurn, isNetworkError, presentId, refuseSealedText } from '@/records/queue';

import { findArrivedCustomer, makeCustomer } from '../creation';
import { denormNetCustomer, netCustomerChanges, normNetCustomer } from '../customerMapping';
import { batchDeleteNetCustomers, deleteNetCustomer, updateNetCustomer } from '../networkCustomers';
import { pendingCustomers, pushPendingOp } from '../pendingQueue';
import { removeVisitListsOf } from '../visits/stores';
import { addOnPhone, patchLocalCustomers, removeManyOnPhone, removeOnPhone, removeRows } from './onPhone';
import { isLocalOnlyId, isOffline, isPendingId } from './origin';
import { readLocalCustomersRaw } from './storedList';

const now = () => new Date().toISOString();

/** Answers the stored customer with its new id. */
export async function addLocalCustomer(customer: CustomerFields): Promise<Customer> {
  if (await isOffline()) return (await addOnPhone([customer]))[0]!;
  const body = denormNetCustomer(customer);
  refuseSealedText(body);
  try {
    return normNetCustomer(await makeCustomer(body));
  } catch (error) {
    if (!isNetworkError(error)) throw error;
    const time = now();
    const id = makeId('pending', 9);
    const view: Customer = { ...customer, id, createdAt: time, updatedAt: time, _pendingSync: true };
    await pushPendingOp({ op: 'create', id, payload: body, unanswered: body, view, createdAt: time });
    return { ...view };
  }
}

/** Many at once, for imports: on the phone one write of the list. */
export async function addLocalCustomers(customers: readonly CustomerFields[]): Promise<Customer[]> {
  if (await isOffline()) return addOnPhone(customers);
  const added: Customer[] = [];
  for (const customer of customers) added.push(await addLocalCustomer(customer));
  return added;
}

/**
 * Changes only what the changes name; null and empty text clear a field. Offline an unknown id gives null. In the
 * network edition the answer has the backend's id, also where a draft has been completed by this.
 */
export async function updateLocalCustomer(id: string, changes: CustomerFields): Promise<Customer | null> {
  if (await isOffline()) return (await patchLocalCustomers(new Map([[id, changes]])))[0] ?? null;
  const present = presentId(id);
  if (isLocalOnlyId(present)) return completeDraft(present, changes);
  const body = netCustomerChanges(changes);
  if (!isPendingId(present)) return updateOnBackend(present, changes, body);

  const view = { ...givenFields(changes), id: present, updatedAt: now() };
  const changed = await pendingCustomers.changeCreate(present, body, view);
  if (changed) return { ...changed, _pendingSync: true };
  if (presentId(id) === present) throw new Error('未找到该客户数据');
  return updateLocalCustomer(id, changes);
}

const updateOnBackend = (id: string, changes: CustomerFields, body: NetCustomerBody): Promise<Customer> =>
  inRecordTurn(id, async () => {
    refuseSealedText(body);
    let updated: Customer;
    try {
      updated = normNetCustomer(await updateNetCustomer(id, body));
    } catch (error) {
      if (!isNetworkError(error)) throw error;
      await pushPendingOp({ op: 'update', id, payload: body, createdAt: now() });
      return { ...changes, id, _pendingSync: true };
    }
    await pendingCustomers.overtake(id, Object.keys(body));
    return updated;
  });

type DraftFollower = (draftId: string, customer: Customer) => Promise<void>;

const draftFollowers: DraftFollower[] = [];

/** For stores whose records name a draft, which has another id once it is completed. A failure undoes nothing. */
export const onDraftCompleted = (follow: DraftFollower): void => void draftFollowers.push(follow);

/** By draft: the last attempt to complete it, which may have arrived although it failed here. */
const attempts = new Map<string, { body: NetCustomerBody; time: string; arrived?: string }>();

async function makeOfDraft(id: string, changes: CustomerFields): Promise<Customer | null> {
  const body = { ...denormNetCustomer(changes), isDraft: false };
  refuseSealedText(body);
  const last = attempts.get(id);
  if (last) last.arrived ??= await findArrivedCustomer(last.body, last.time);
  if (!last?.arrived) attempts.set(id, { body, time: now() });
  const saved = last?.arrived
    ? await updateLocalCustomer(last.arrived, changes)
    : normNetCustomer(await makeCustomer(body));
  attempts.delete(id);
  return saved;
}

/**
 * A draft of an existing customer changes that customer; any other becomes a new one, which is never queued: without
 * network the draft simply stays.
 */
async function completeDraft(id: string, changes: CustomerFields): Promise<Customer | null> {
  const draft = (await readLocalCustomersRaw()).find((row) => row.id === id);
  let saved: Customer | null;
  if (draft?.draft_of) saved = await updateLocalCustomer(draft.draft_of, changes);
  else saved = await makeOfDraft(id, changes);
  await removeRows([id]).catch((error: unknown) =>
    console.error('[Draft] Failed to remove draft customer:', error),
  );
  for (const follow of draftFollowers) {
    if (saved)
      await follow(id, saved).catch((error: unknown) => console.warn('[Draft] Not followed:', error));
  }
  return saved;
}

/** The record and its visits alone: screens delete through `records/removal`. Tells whether it was there. A refusal of the backend is an error with its text. */
export async function deleteLocalCustomer(id: string): Promise<boolean> {
  if (isLocalOnlyId(id) || (await isOffline())) return removeOnPhone(id);
  const found = await pendingCustomers.dropCreate(id);
  if (typeof found === 'boolean') return found;
  await inRecordTurn(found.id, () => deleteNetCustomer(found.id));
  await pendingCustomers.dropUpdates([found.id]);
  return true;
}

/**
 * Answers how many were deleted; when the backend refused some, the call fails and says so. Either way `onGone` has
 * heard of those that are gone.
 */
export async function batchDeleteLocalCustomers(
  ids: readonly string[],
  onGone?: (ids: readonly string[]) => void,
): Promise<number> {
  if (await isOffline()) {
    const removed = await removeManyOnPhone(ids);
    onGone?.(ids);
    return removed;
  }

  const onPhone = ids.filter(isLocalOnlyId);
  let count = await removeRows(onPhone);
  onGone?.(onPhone);
  await removeVisitListsOf(onPhone).catch(() => undefined);

  const onBackend: string[] = [];
  for (const id of ids.filter((other) => !isLocalOnlyId(other))) {
    const found = await pendingCustomers.dropCreate(id);
    if (typeof found !== 'boolean') onBackend.push(found.id);
    else if (found) {
      onGone?.([id]);
      count++;
    }
  }
  if (onBackend.length === 0) return count;

  const { deleted, failed } = await batchDeleteNetCustomers(onBackend);
  onGone?.(deleted);
  await pendingCustomers.dropUpdates(deleted);
  count += deleted.length;
  if (failed.length === 0) return count;
  const refused = `${failed.length} 条无权限或不存在`;
  throw new Error(count === 0 ? `删除失败：${refused}` : `已删除 ${count} 条，${refused}`);
}
