import { delay } from '@/core/lib/async';
import type { Lead } from '@/records/base/leadTypes';
import { isOffline } from '@/records/customers';
import { isNetworkError, isPendingId, presentId } from '@/records/queue';

import { getPendingLeadCreateViews } from '../pendingQueue';
import { getNetLead, type LeadFilters, listNetLeads, readNetLeads } from './onBackend';
import { findLeadOnPhone, readLeadsOnPhone } from './onPhone';
import { asSaved } from './waiting';

const TRIES = 2;
const PAUSE_MS = 300;

async function listOnPhone(): Promise<Lead[]> {
  for (let attempt = 1; attempt <= TRIES; attempt++) {
    try {
      return await readLeadsOnPhone();
    } catch (error) {
      console.error('[getLocalOutcallCustomers]', attempt, error);
      if (attempt < TRIES) await delay(PAUSE_MS);
    }
  }
  return [];
}

/**
 * For display; never fails. Offline the filters are not used; in the network edition leads that wait to be made are
 * shown whatever the filters say, and without network they are all there is.
 */
export async function getLocalOutcallCustomers(filters: LeadFilters = {}): Promise<Lead[]> {
  // A store that cannot even tell the edition still has its own table.
  if (await isOffline().catch(() => true)) return listOnPhone();
  try {
    const leads = await listNetLeads(filters);
    return await asSaved([...(await getPendingLeadCreateViews()), ...leads]);
  } catch (error) {
    console.warn('[getLocalOutcallCustomers] network fallback error:', error);
    return isNetworkError(error) ? asSaved(await getPendingLeadCreateViews()) : listOnPhone();
  }
}

/** All leads of the edition, strictly: what cannot be read is an error. For backups and merges. */
export async function readLocalOutcallCustomers(): Promise<Lead[]> {
  if (await isOffline()) return readLeadsOnPhone();
  const leads = await readNetLeads({}, { isStrict: true });
  return asSaved([...(await getPendingLeadCreateViews()), ...leads]);
}

export async function getLocalOutcallCustomer(id: string): Promise<Lead | null> {
  if (await isOffline()) return findLeadOnPhone(id);
  const present = presentId(id);
  const waiting = (await getPendingLeadCreateViews()).find((lead) => lead.id === present);
  if (waiting) return (await asSaved([waiting]))[0] ?? null;
  if (!isPendingId(present)) {
    try {
      const lead = await getNetLead(present);
      if (lead) return (await asSaved([lead]))[0] ?? null;
    } catch (error) {
      console.warn('[getLocalOutcallCustomer] single fetch fallback:', error);
    }
  } else if (presentId(id) !== present) {
    // It has been sent meanwhile.
    return getLocalOutcallCustomer(id);
  }
  return findLeadOnPhone(present);
}
