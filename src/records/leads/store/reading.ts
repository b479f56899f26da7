import { delay } from '@/core/lib/async';
import { getAppMode, getAppModeOr } from '@/core/session/connectionMode';
import { answerOrCached } from '@/records/base/answers/lateAnswers';
import type { Lead } from '@/records/base/leadTypes';
import { netLeadsCacheKey } from '@/records/base/answers/networkListCache';
import { isPendingId, presentId, recordIdsRead } from '@/records/queue';

import { restoredLeadId } from '../pendingQueue';
import { cachedLead, leadRecordCache, mapLeadCache } from './leadRecordCache';
import { getNetLead, type LeadFilters, listAllNetLeads, readNetLeads } from './onBackend';
import { findLeadOnPhone, readLeadsOnPhone } from './onPhone';
import { asSaved, getPendingLeadCreateViews, withNewLeads } from './waiting';

const TRIES = 2;
const PAUSE_MS = 300;

/** Returns null when the table can't be read. */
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

type Known = { leads: Lead[]; isWhole: boolean; isOnlyUnsent?: boolean };

/**
 * Returns the leads that the backend has sent before, or null when a new answer is needed. `counts` requires
 * the complete list.
 */
async function cachedLeads(isOnMap: boolean, counts: boolean): Promise<readonly Lead[] | null> {
  if (counts && !leadRecordCache.isComplete()) return null;
  // The map's answer has no details; for the user's own leads they are taken from the lists.
  const onMap = isOnMap ? mapLeadCache.all()?.map((lead) => leadRecordCache.find(lead.id) ?? lead) : null;
  const known = onMap ?? leadRecordCache.all();
  return known ?? ((await getPendingLeadCreateViews()).length > 0 ? [] : null);
}

/**
 * Reads leads for display. Offline, the filters are ignored; in the network edition, new leads that are still
 * waiting are always included. `isWhole` is false when the backend hasn't answered: then these are its last
 * known leads with the user's changes since. `isOnlyUnsent`: it hasn't sent any yet, as after a start, so there
 * are only the user's new ones. Throws when there is nothing to show. `waits` and `counts` wait for the answer,
 * however long it takes.
 */
export async function readLeadList(
  filters: LeadFilters = {},
  { counts = false, waits = counts }: { counts?: boolean; waits?: boolean } = {},
): Promise<Known> {
  // Even when the edition can't be read, the phone's own table may be readable.
  if ((await getAppModeOr('offline')) === 'offline') {
    const leads = await listOnPhone();
    if (!leads) throw new Error('线索列表加载失败');
    return { leads, isWhole: true };
  }
  const { value, isAnswered } = await answerOrCached(
    `leads list ${netLeadsCacheKey({ ...filters })}`,
    () => listAllNetLeads(filters),
    () => cachedLeads(Boolean(filters.map), counts),
    { waits },
  );
  const isOnlyUnsent = !isAnswered && !leadRecordCache.all();
  return { leads: await withNewLeads(value), isWhole: isAnswered, isOnlyUnsent };
}

/** Returns an empty list on failure, for callers that don't report errors. */
export async function getLocalOutcallCustomers(filters: LeadFilters = {}): Promise<Lead[]> {
  try {
    return (await readLeadList(filters)).leads;
  } catch (error) {
    console.warn('[getLocalOutcallCustomers] not read:', error);
    return [];
  }
}

/** Reads all leads of the present edition, for backups and merges. Throws when anything can't be read. */
export async function readLocalOutcallCustomers(): Promise<Lead[]> {
  if ((await getAppMode()) === 'offline') return readLeadsOnPhone();
  return withNewLeads(await readNetLeads());
}

/**
 * Returns a function that maps the id of a lead in a backup to its id in the network edition. Leads that the
 * backend doesn't show to this user (colleagues', offline or deleted ones) are created again. Their new id is
 * derived from the old one, so that restoring the same file again finds them.
 */
export async function leadIdMapping(): Promise<(id: string) => string> {
  await recordIdsRead();
  const shown = new Set((await readLocalOutcallCustomers()).map(({ id }) => id));
  return (given) => {
    let id = presentId(given);
    // A lead that was restored and then deleted gets another new id.
    while (!isPendingId(id) && !shown.has(id)) id = presentId(restoredLeadId(id));
    return id;
  };
}

/**
 * Reads one lead. `isReached` is false when the backend hasn't answered: `lead` is then its last known state
 * with the user's changes since, or null when nothing is known. With `isReached`, null means that there is no
 * such lead. Callers that write the lead back must set `waits`.
 */
export async function readLead(
  id: string,
  options?: { waits?: boolean },
): Promise<{ lead: Lead | null; isReached: boolean }> {
  if ((await getAppMode()) === 'offline') return { lead: await findLeadOnPhone(id), isReached: true };
  const views = await getPendingLeadCreateViews();
  const present = presentId(id);
  const waiting = views.find((lead) => lead.id === present);
  if (waiting) return { lead: waiting, isReached: true };
  if (isPendingId(present)) return { lead: await findLeadOnPhone(present), isReached: true };
  const { value, isAnswered } = await answerOrCached(
    `leads ${present}`,
    () => getNetLead(present),
    () => cachedLead(present),
    options,
  ).catch((error: unknown) => {
    console.warn('[readLead] backend not reached:', error);
    return { value: null, isAnswered: false };
  });
  const [lead = null] = value ? await asSaved([value]) : [await findLeadOnPhone(present)];
  return { lead, isReached: isAnswered };
}

/** Returns the lead as the lists know it, without a request. */
export async function findKnownLead(id: string): Promise<Lead | null> {
  if ((await getAppMode()) === 'offline') return findLeadOnPhone(id);
  await recordIdsRead();
  const present = presentId(id);
  const answered = cachedLead(present);
  return (await withNewLeads(answered ? [answered] : [])).find((lead) => lead.id === present) ?? null;
}

export const getLocalOutcallCustomer = async (id: string): Promise<Lead | null> => (await readLead(id)).lead;
