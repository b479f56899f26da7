import { mapInPool } from '@/core/lib/async';
import { makeId } from '@/core/lib/ids';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { RefusedError } from '@/records/base/requests';
import { isOffline } from '@/records/customers';
import { inRecordTurn, isNetworkError, isPendingId, presentId } from '@/records/queue';

import { pendingLeads, pushPendingLeadOp } from '../pendingQueue';
import { markingChange } from './changeMark';
import { isKeptLead } from './kept';
import { createNetLead, deleteNetLead, deleteNetLeads, updateNetLead } from './onBackend';
import { putLeadsOnPhone, removeLeadsOnPhone, updateLeadOnPhone } from './onPhone';
import { type LeadFields, withTwins } from './rows';
import { deferConversion, registerConversion } from './waiting';

const now = () => new Date().toISOString();

export const addLocalOutcallCustomer = (lead: LeadFields): Promise<void> => add([lead]);

/** Many at once, for imports. What the backend refuses does not stop the others; the first refusal is thrown. */
export const addLocalOutcallCustomers = (leads: readonly LeadFields[]): Promise<void> => add(leads);

/**
 * For restores and merges of whole backups: replaces the phone's table. In the network edition it only holds leads that
 * are to stay on the phone; the others go to the backend.
 */
export const saveLocalOutcallCustomers = (leads: readonly LeadFields[]): Promise<void> =>
  add(leads, { alone: true });

const add = (leads: readonly LeadFields[], { alone = false } = {}): Promise<void> =>
  markingChange(async () => {
    const staysHere = (await isOffline()) ? () => true : await isKeptLead();
    const here = leads.filter(staysHere);
    if (alone || here.length > 0) await putLeadsOnPhone(here, { alone });
    if (here.length < leads.length) await addOnBackend(leads.filter((lead) => !staysHere(lead)));
  });

/** Enough to use the line, few enough for a phone. */
const REQUESTS_AT_ONCE = 4;

async function addOnBackend(leads: readonly LeadFields[]): Promise<void> {
  const unsent: ReturnType<typeof waitingCreate>[] = [];
  const failures = await mapInPool(leads, REQUESTS_AT_ONCE, async (lead) => {
    try {
      // One that comes back from a backup may still wait here.
      if (await changeCreate(trimmedText(lead.id), lead)) return null;
      const create = waitingCreate(lead);
      // Once there is no network, the others need not wait for an answer too.
      const isSent = unsent.length === 0 && (await reachesBackend(() => createNetLead(create.payload)));
      if (!isSent) unsent.push(create);
      return null;
    } catch (error) {
      console.error('[addLocalOutcallCustomer] network error:', error);
      return { error };
    }
  });
  if (unsent.length > 0) {
    await pushPendingLeadOp(...unsent);
    const ids = unsent.map(({ id }) => id);
    console.warn('[addLocalOutcallCustomer] 断网，已入本机补传队列：', ids);
  }
  const refused = failures.find((failure) => failure !== null);
  if (refused) throw refused.error;
}

/** False when there is no network; a refusal is an error. */
async function reachesBackend(request: () => Promise<void>): Promise<boolean> {
  try {
    await request();
    return true;
  } catch (error) {
    if (isNetworkError(error)) return false;
    throw error;
  }
}

/** The body has the same id at every try: when an answer was lost, the backend makes no second lead. */
function waitingCreate(lead: LeadFields) {
  const known = presentId(trimmedText(lead.id));
  const id = isPendingId(known) ? known : makeId('pending_lead', 5);
  const time = now();
  const view = { ...withTwins(lead), id, created_at: lead.created_at || time, updated_at: time } as Lead;
  return { op: 'create' as const, id, payload: { ...lead, id: known || id }, view, createdAt: time };
}

/** Lays changes over a lead that waits to be made; false when none waits under this id. */
async function changeCreate(id: string, { id: _, ...changes }: LeadFields): Promise<boolean> {
  if (!isPendingId(presentId(id))) return false;
  const given = withTwins(changes);
  return (await pendingLeads.changeCreate(presentId(id), given, { ...given, updated_at: now() })) !== null;
}

/** Changes only what the changes name; null clears a field. Offline an unknown id changes nothing. */
export const updateLocalOutcallCustomer = (id: string, changes: LeadFields): Promise<void> =>
  markingChange(async () => {
    if (await isOffline()) return updateLeadOnPhone(id, changes);
    const present = await deferConversion(presentId(id), changes);
    if (Object.keys(present).length === 0) return;
    await ((await isKeptLead())({ id }) ? updateLeadOnPhone(id, present) : updateInNetwork(id, present));
  });

async function updateInNetwork(id: string, changes: LeadFields): Promise<void> {
  if (await changeCreate(id, changes)) return;
  const present = presentId(id);
  if (isPendingId(present)) throw new RefusedError('未找到该线索客户数据', 404);
  await inRecordTurn(present, async () => {
    const given = withTwins(changes);
    try {
      if (await reachesBackend(() => updateNetLead(present, changes))) {
        await pendingLeads.overtake(present, Object.keys(given));
        return;
      }
    } catch (error) {
      console.error('[updateLocalOutcallCustomer] network error:', error);
      throw error;
    }
    await pushPendingLeadOp({ op: 'update', id: present, payload: given, createdAt: now() });
    console.warn('[updateLocalOutcallCustomer] 断网，已入本机补传队列：', present);
  });
}

registerConversion(async (leadId, changes) => {
  try {
    await updateLocalOutcallCustomer(leadId, changes);
  } catch (error) {
    // A lead that is gone needs no mark, and must not be tried for ever.
    if (!(error instanceof RefusedError && error.status === 404)) throw error;
  }
});

/** With its follow-ups. In the network edition a refusal leaves everything as it is; nothing is queued. */
export const deleteLocalOutcallCustomer = (id: string): Promise<void> =>
  markingChange(async () => {
    if ((await isOffline()) || (await isKeptLead())({ id })) return removeLeadsOnPhone([id]);
    try {
      const found = await pendingLeads.dropCreate(id);
      if (typeof found !== 'boolean') {
        await inRecordTurn(found.id, () => deleteNetLead(found.id));
        await pendingLeads.dropUpdates([found.id]);
      }
    } catch (error) {
      console.error('[deleteLocalOutcallCustomer] network error:', error);
      throw error;
    }
    await removeCopies([id]);
  });

/** What the phone holds of leads that the backend has deleted. */
const removeCopies = (ids: readonly string[]): Promise<void> =>
  removeLeadsOnPhone([...ids, ...ids.map(presentId)]).catch(() => undefined);

/** `skipped` counts those that the backend refused to delete or did not know. */
export const deleteLocalOutcallCustomers = (
  given: readonly unknown[],
): Promise<{ deleted: string[]; skipped: number }> =>
  markingChange(async () => {
    const ids = given.map(trimmedText).filter(Boolean);
    if (ids.length === 0) return { deleted: [], skipped: 0 };
    const isKept = (await isOffline()) ? () => true : await isKeptLead();
    // First those that the backend may refuse: then the others are still there too.
    const gone = new Set(await deleteInNetwork(ids.filter((id) => !isKept({ id }))));
    const here = ids.filter((id) => isKept({ id }));
    await removeLeadsOnPhone(here);
    const deleted = ids.filter((id) => here.includes(id) || gone.has(presentId(id)));
    return { deleted, skipped: ids.length - deleted.length };
  });

/** Answers the ids that they had at the end. */
async function deleteInNetwork(ids: readonly string[]): Promise<string[]> {
  const isWaiting = (id: string) => isPendingId(presentId(id));
  const onBackend = ids.filter((id) => !isWaiting(id)).map(presentId);
  try {
    const deleted = onBackend.length > 0 ? await deleteNetLeads(onBackend) : [];
    for (const id of ids.filter(isWaiting)) {
      const found = await pendingLeads.dropCreate(id);
      if (typeof found !== 'boolean') deleted.push(...(await deleteNetLeads([found.id])));
      else if (found) deleted.push(id);
    }
    await pendingLeads.dropUpdates(deleted);
    await removeCopies(ids.filter((id) => deleted.includes(presentId(id))));
    return deleted;
  } catch (error) {
    console.error('[deleteLocalOutcallCustomers] network error:', error);
    throw error;
  }
}
