import { delay } from '@/core/lib/async';
import type { Lead } from '@/records/base/leadTypes';
import { isOffline } from '@/records/customers';
import { isNetworkError, isPendingId, presentId } from '@/records/queue';

import { answeredLead, answeredLeads } from './answered';
import {
  getNetLead,
  isNarrowed,
  type LeadFilters,
  listAllNetLeads,
  listNetLeads,
  readNetLeads,
} from './onBackend';
import { findLeadOnPhone, readLeadsOnPhone } from './onPhone';
import { asSaved, getPendingLeadCreateViews, withNewLeads } from './waiting';

const TRIES = 2;
const PAUSE_MS = 300;

/** Null when the table cannot be read. */
async function listOnPhone(): Promise<Lead[] | null> {
  for (let attempt = 1; attempt <= TRIES; attempt++) {
    try {
      return await readLeadsOnPhone();
    } catch (error) {
      console.error('[getLocalOutcallCustomers]', attempt, error);
      if (attempt < TRIES) await delay(PAUSE_MS);
    }
  }
  return null;
}

/**
 * For display; never fails. Offline the filters are not used; in the network edition leads that wait to be made are
 * shown whatever the filters say, and without network they are all there is.
 */
export async function getLocalOutcallCustomers(filters: LeadFilters = {}): Promise<Lead[]> {
  // A store that cannot even tell the edition still has its own table.
  if (await isOffline().catch(() => true)) return (await listOnPhone()) ?? [];
  try {
    return await withNewLeads(await listNetLeads(filters));
  } catch (error) {
    console.warn('[getLocalOutcallCustomers] network fallback error:', error);
    return isNetworkError(error) ? getPendingLeadCreateViews() : ((await listOnPhone()) ?? []);
  }
}

/** All leads of the edition, strictly: what cannot be read is an error. For backups and merges. */
export async function readLocalOutcallCustomers(): Promise<Lead[]> {
  if (await isOffline()) return readLeadsOnPhone();
  return withNewLeads(await readNetLeads({}, { isStrict: true }));
}

/**
 * For screens that keep what they show. `isWhole` is false when the leads could not be read: then they are those of
 * `known`, or for a screen that has none yet those answered to others, with what the user has changed since.
 */
export async function readLeadList(
  filters: LeadFilters = {},
  known: readonly Lead[] = [],
): Promise<{ leads: Lead[]; isWhole: boolean }> {
  if (await isOffline().catch(() => true)) {
    const leads = await listOnPhone();
    return { leads: leads ?? [...known], isWhole: leads !== null };
  }
  try {
    return { leads: await withNewLeads(await listAllNetLeads(filters)), isWhole: true };
  } catch (error) {
    console.warn('[readLeadList] backend not reached:', error);
    const before = known.length > 0 || isNarrowed(filters) ? known.map(underPresentId) : answeredLeads();
    // The map's answers are not remembered: its own leads may be the newer ones.
    const latest = filters.map ? before : before.flatMap((lead) => answeredLead(lead.id, lead) ?? []);
    const sent = latest.filter(({ id }) => !isPendingId(id));
    return { leads: await withNewLeads(sent), isWhole: false };
  }
}

const underPresentId = (lead: Lead): Lead => ({ ...lead, id: presentId(lead.id) });

/**
 * `isReached` is false when the backend gave no answer: then the lead is as it was last answered, else `known`, with
 * what the user has changed since. Null with `isReached` means that there is no such lead.
 */
export async function readLead(
  id: string,
  known: Lead | null = null,
): Promise<{ lead: Lead | null; isReached: boolean }> {
  const answer = async (lead: Lead | null, isReached = true) => ({
    lead: lead && ((await asSaved([lead]))[0] ?? null),
    isReached,
  });
  if (await isOffline()) return { lead: await findLeadOnPhone(id), isReached: true };
  const present = presentId(id);
  const waiting = (await getPendingLeadCreateViews()).find((lead) => lead.id === present);
  if (waiting) return { lead: waiting, isReached: true };
  if (!isPendingId(present)) {
    try {
      const lead = await getNetLead(present);
      if (lead) return await answer(lead);
    } catch (error) {
      console.warn('[getLocalOutcallCustomer] single fetch fallback:', error);
      const before = answeredLead(present, known && underPresentId(known));
      return answer(before ?? (await findLeadOnPhone(present)), false);
    }
  } else if (presentId(id) !== present) {
    // It has been sent meanwhile.
    return readLead(id, known);
  }
  return { lead: await findLeadOnPhone(present), isReached: true };
}

export const getLocalOutcallCustomer = async (id: string): Promise<Lead | null> => (await readLead(id)).lead;
