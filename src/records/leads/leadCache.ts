import { makeId } from '@/core/lib/ids';
import { jsonList } from '@/core/storage/jsonEntry';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { definedFields } from '@/records/base/fields';
import type { Lead, LeadFollowup } from '@/records/base/leadTypes';
import { decryptList, encryptList, fieldMemory } from '@/records/base/piiCrypto';
import { withoutSealed } from '@/records/base/sealedText';
import { timeOf } from '@/records/base/times';
import { accountList } from '@/core/session/account';
import { isPendingId, presentId, registerIdFollower, withPresentIds } from '@/records/queue';

import { withWaiting } from './followups/waiting';

/**
 * The follow-ups of leads as written on this phone, in both editions, and cached copies of leads, which some
 * screens show in addition to the lead list.
 */

/** A copy of a lead with its latest follow-up. */
export interface CachedLead extends Lead {
  _synced?: boolean;
  _lastModified?: string;
  /** The first 50 characters of the latest follow-up. */
  last_followup_note?: string;
  /** The day of the latest follow-up. */
  last_followup_at?: string;
}

const LEADS_KEY = 'outcall_customers_cache';
const FOLLOWUPS_KEY = 'outcall_followups_cache';
const leads = accountList(jsonList<CachedLead>(LEADS_KEY));
const followups = accountList(jsonList<LeadFollowup>(FOLLOWUPS_KEY, { keepsParsed: true }));
registerIdFollower(() => followups.change((list) => withPresentIds(list, 'customer_id')));
const memory = fieldMemory();
registerMemoryCache(() => memory.clear());

const emptyWithNote = (message: string) => (error: unknown) => {
  console.error(message, error);
  return [];
};

async function failWithNote<Result>(message: string, work: Promise<Result>): Promise<Result> {
  try {
    return await work;
  } catch (error) {
    console.error(message, error);
    throw error;
  }
}

/** Reads for backups: throws when the storage can't be read. */
const readCachedCustomers = async (): Promise<CachedLead[]> => decryptList(await leads.readStrict(), memory);

/** Reads for display: returns an empty list when the storage can't be read. */
export const getCachedCustomers = (): Promise<CachedLead[]> =>
  readCachedCustomers()
    .then((leads) => leads.map(withoutSealed))
    .catch(emptyWithNote('Failed to get cached customers:'));

/**
 * Replaces the whole list; single copies change with `changeCachedCustomers`. Offered to features;
 * none calls it.
 */
export const saveCachedCustomers = (list: readonly CachedLead[]): Promise<void> =>
  failWithNote(
    'Failed to save cached customers:',
    encryptList([...list], memory).then((rows) => leads.write(rows)),
  );

/** `work` may return the same list it was given when nothing changes. */
export const changeCachedCustomers = (work: (list: CachedLead[]) => CachedLead[]): Promise<unknown> =>
  failWithNote(
    'Failed to save cached customers:',
    leads.change(async (rows) => {
      const before = await decryptList(rows, memory);
      const after = work(before);
      return after === before ? rows : encryptList(after, memory);
    }),
  );

export const generateFollowupId = (): string => makeId('followup', 7);

/**
 * Returns all follow-ups in the order in which they were first saved, including deleted ones (`_deleted`) and
 * those still waiting for the backend. Throws when the storage can't be read. Callers must not modify the
 * result.
 */
export const readCachedFollowups = async (): Promise<LeadFollowup[]> =>
  withWaiting(await followups.readStrict());

/**
 * Updates the ids of the leads. The backend may have assigned new ones when these were restored, before their
 * follow-ups.
 */
const ofPresentLeads = (list: readonly LeadFollowup[]) => withPresentIds([...list], 'customer_id');

/** Replaces the whole list with that of a restored backup. */
export const saveCachedFollowups = (list: readonly LeadFollowup[]): Promise<void> =>
  followups.write(ofPresentLeads(list));

/** Changes the list for a merge, in turn with other writes so that nothing saved meanwhile is lost. */
export async function changeCachedFollowups(
  change: (list: readonly LeadFollowup[]) => readonly LeadFollowup[],
): Promise<void> {
  await followups.change((list) => ofPresentLeads(change(list)));
}

/** Reads for display: returns an empty list when the storage can't be read. */
export const getAllCachedFollowups = (): Promise<LeadFollowup[]> =>
  readCachedFollowups().catch(emptyWithNote('Failed to get all cached followups:'));

/**
 * Returns the follow-ups of one lead, newest first, including deleted ones and new ones that the backend
 * refused.
 */
export async function getCachedFollowups(leadId: string | number): Promise<LeadFollowup[]> {
  const list = await followups.readStrict().catch(emptyWithNote('Failed to get cached followups:'));
  const all = await withWaiting(list, { withRefused: true });
  const id = presentId(String(leadId));
  return all
    .filter(({ customer_id }) => presentId(String(customer_id)) === id)
    .sort((a, b) => timeOf(b.created_at) - timeOf(a.created_at) || 0);
}

/**
 * Adds the follow-up, or replaces the one with the same id. A new one gets the present time as `created_at`,
 * unless `keepsTime` is set.
 */
export const saveCachedFollowup = (followup: LeadFollowup, { keepsTime = false } = {}): Promise<void> =>
  failWithNote('Failed to save cached followup:', save(followup, keepsTime));

async function save(followup: LeadFollowup, keepsTime: boolean): Promise<void> {
  const leadId = String(followup.customer_id);
  await followups.change((list) => {
    const now = new Date().toISOString();
    const saved = { ...definedFields(followup), updated_at: now } as LeadFollowup;
    // The backend may have assigned the lead its id meanwhile.
    if (isPendingId(leadId)) saved.customer_id = presentId(leadId);
    return list.some(({ id }) => id === followup.id)
      ? list.map((other) => (other.id === followup.id ? saved : other))
      : [...list, keepsTime ? saved : { ...saved, created_at: now }];
  });
}

/** Removes the follow-ups and cached copies of these leads, or of all leads when `ids` is omitted. */
export async function removeCachedLeads(ids?: readonly string[]): Promise<void> {
  if (!ids) {
    await followups.write([]);
    await leads.write([]);
    return;
  }
  const going = new Set(ids);
  const without = <Item>(list: Item[], idOf: (item: Item) => unknown) => {
    const rest = list.filter((item) => !going.has(String(idOf(item))));
    return rest.length < list.length ? rest : list;
  };
  await followups.change((list) => without(list, ({ customer_id }) => customer_id));
  await leads.change((list) => without(list, ({ id }) => id));
}
