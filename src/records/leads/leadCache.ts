import { makeId } from '@/core/lib/ids';
import { jsonList } from '@/core/storage/jsonEntry';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { givenFields } from '@/records/base/fields';
import type { Lead, LeadFollowup } from '@/records/base/leadTypes';
import { decryptList, encryptList, fieldMemory } from '@/records/base/piiCrypto';
import { withoutSealed } from '@/records/base/sealedText';
import { timeOf } from '@/records/base/times';
import { accountList } from '@/core/session/account';
import { isPendingId, presentId, registerIdFollower, withPresentIds } from '@/records/queue';

import { withWaiting } from './followups/waiting';

/**
 * The follow-ups of leads as this phone's user has written them, in both editions, and copies of leads, which some
 * screens offer beside the lead list.
 */

/** A copy of a lead with its latest follow-up. */
export interface CachedLead extends Lead {
  _synced?: boolean;
  _lastModified?: string;
  /** At most 50 characters of it. */
  last_followup_note?: string;
  /** Its day. */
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

/** Strictly: what cannot be read is an error. For backups. */
const readCachedCustomers = async (): Promise<CachedLead[]> => decryptList(await leads.readStrict(), memory);

/** For display: empty when they cannot be read. */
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

/** The work may answer the very list it was given, when there is nothing to change. */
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
 * Strictly, in the order in which they were first saved, marks of deletion included, with what waits for the backend.
 * Not to be changed.
 */
export const readCachedFollowups = async (): Promise<LeadFollowup[]> =>
  withWaiting(await followups.readStrict());

/** Restored leads come first, and have got their ids of the backend meanwhile. */
const ofPresentLeads = (list: readonly LeadFollowup[]) => withPresentIds([...list], 'customer_id');

/** Replaces the whole list: for restored backups. */
export const saveCachedFollowups = (list: readonly LeadFollowup[]): Promise<void> =>
  followups.write(ofPresentLeads(list));

/** The same in the list's turn: for merges, which must lose nothing that is saved meanwhile. */
export async function changeCachedFollowups(
  change: (list: readonly LeadFollowup[]) => readonly LeadFollowup[],
): Promise<void> {
  await followups.change((list) => ofPresentLeads(change(list)));
}

/** For display: empty when they cannot be read. */
export const getAllCachedFollowups = (): Promise<LeadFollowup[]> =>
  readCachedFollowups().catch(emptyWithNote('Failed to get all cached followups:'));

/** One lead's, newest first, marks of deletion included, and new ones that the backend has refused. */
export async function getCachedFollowups(leadId: string | number): Promise<LeadFollowup[]> {
  const list = await followups.readStrict().catch(emptyWithNote('Failed to get cached followups:'));
  const all = await withWaiting(list, { withRefused: true });
  const id = presentId(String(leadId));
  return all
    .filter(({ customer_id }) => presentId(String(customer_id)) === id)
    .sort((a, b) => timeOf(b.created_at) - timeOf(a.created_at) || 0);
}

/** Replaces the follow-up with this id whole, or adds it: as made now, unless it `keepsTime`. */
export const saveCachedFollowup = (followup: LeadFollowup, { keepsTime = false } = {}): Promise<void> =>
  failWithNote('Failed to save cached followup:', save(followup, keepsTime));

async function save(followup: LeadFollowup, keepsTime: boolean): Promise<void> {
  const leadId = String(followup.customer_id);
  await followups.change((list) => {
    const now = new Date().toISOString();
    const saved = { ...givenFields(followup), updated_at: now } as LeadFollowup;
    // The lead may have got its id of the backend meanwhile.
    if (isPendingId(leadId)) saved.customer_id = presentId(leadId);
    return list.some(({ id }) => id === followup.id)
      ? list.map((other) => (other.id === followup.id ? saved : other))
      : [...list, keepsTime ? saved : { ...saved, created_at: now }];
  });
}

/** Their follow-ups and copies on this phone; those of all leads when none are named. */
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
