import { delay } from '@/core/lib/async';
import { getAppMode, getAppModeOr } from '@/core/session/connectionMode';
import { answerOrHeld } from '@/records/base/answers/lateAnswers';
import type { Lead } from '@/records/base/leadTypes';
import { netLeadsCacheKey } from '@/records/base/answers/networkListCache';
import { isPendingId, presentId, recordIdsRead } from '@/records/queue';

import { restoredLeadId } from '../pendingQueue';
import { answeredLead, answeredLeads, answeredOnMap } from './answered';
import { getNetLead, type LeadFilters, listAllNetLeads, readNetLeads } from './onBackend';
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

type Known = { leads: Lead[]; isWhole: boolean; isOwn?: boolean };

/** Leads as the backend has answered them before; null when only its answer can tell. Nobody `counts` a part of them. */
async function heldLeads(isOnMap: boolean, counts: boolean): Promise<readonly Lead[] | null> {
  if (counts && !answeredLeads.isComplete()) return null;
  // The map's answer leaves out the details, which the lists know of the user's own leads.
  const onMap = isOnMap ? answeredOnMap.all()?.map((lead) => answeredLeads.find(lead.id) ?? lead) : null;
  const known = onMap ?? answeredLeads.all();
  return known ?? ((await getPendingLeadCreateViews()).length > 0 ? [] : null);
}

/**
 * For screens. Offline the filters are not used; in the network edition leads that wait to be made are shown whatever
 * the filters say. `isWhole` is false while the backend has not answered: then they are all that it has answered before,
 * with what the user has changed since; `isOwn` when it has not answered any, as after a start. Fails when there is
 * nothing to show. A reader who `waits` gets the answer, however long it takes, and so does one who `counts`.
 */
export async function readLeadList(
  filters: LeadFilters = {},
  { counts = false, waits = counts }: { counts?: boolean; waits?: boolean } = {},
): Promise<Known> {
  // A store that cannot even tell the edition still has its own table.
  if ((await getAppModeOr('offline')) === 'offline') {
    const leads = await listOnPhone();
    if (!leads) throw new Error('线索列表加载失败');
    return { leads, isWhole: true };
  }
  const { value, isAnswered } = await answerOrHeld(
    `leads list ${netLeadsCacheKey({ ...filters })}`,
    () => listAllNetLeads(filters),
    () => heldLeads(Boolean(filters.map), counts),
    { waits },
  );
  const isOwn = !isAnswered && !answeredLeads.all();
  return { leads: await withNewLeads(value), isWhole: isAnswered, isOwn };
}

/** The same where nothing is said of a failure. */
export async function getLocalOutcallCustomers(filters: LeadFilters = {}): Promise<Lead[]> {
  try {
    return (await readLeadList(filters)).leads;
  } catch (error) {
    console.warn('[getLocalOutcallCustomers] not read:', error);
    return [];
  }
}

/** All leads of the edition, strictly: what cannot be read is an error. For backups and merges. */
export async function readLocalOutcallCustomers(): Promise<Lead[]> {
  if ((await getAppMode()) === 'offline') return readLeadsOnPhone();
  return withNewLeads(await readNetLeads());
}

/**
 * Tells by which id a lead out of a backup is known in the network edition. Leads that the backend does not show this
 * user are made anew: a colleague's, the offline edition's, deleted ones. Their new id follows from the old one, by which
 * they are found when the file comes again.
 */
export async function leadIdsHere(): Promise<(id: string) => string> {
  await recordIdsRead();
  const shown = new Set((await readLocalOutcallCustomers()).map(({ id }) => id));
  return (given) => {
    let id = presentId(given);
    // One that was deleted after it had been restored takes another step.
    while (!isPendingId(id) && !shown.has(id)) id = presentId(restoredLeadId(id));
    return id;
  };
}

/**
 * `isReached` is false while the backend has not answered: then the lead is as it was answered before, with what the
 * user has changed since, or null when nothing is known of it. Null with `isReached` means that there is no such lead.
 * A caller who changes the lead by what is read `waits` for the answer.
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
  const { value, isAnswered } = await answerOrHeld(
    `leads ${present}`,
    () => getNetLead(present),
    () => answeredLead(present),
    options,
  ).catch((error: unknown) => {
    console.warn('[readLead] backend not reached:', error);
    return { value: null, isAnswered: false };
  });
  const [lead = null] = value ? await asSaved([value]) : [await findLeadOnPhone(present)];
  return { lead, isReached: isAnswered };
}

/** As the lists know it, without asking the backend. */
export async function findKnownLead(id: string): Promise<Lead | null> {
  if ((await getAppMode()) === 'offline') return findLeadOnPhone(id);
  await recordIdsRead();
  const present = presentId(id);
  const answered = answeredLead(present);
  return (await withNewLeads(answered ? [answered] : [])).find((lead) => lead.id === present) ?? null;
}

export const getLocalOutcallCustomer = async (id: string): Promise<Lead | null> => (await readLead(id)).lead;
