import { presentAccount } from '@/core/session/account';
import type { Lead } from '@/records/base/leadTypes';
import { withoutSealed } from '@/records/base/sealedText';
import { isFresh, makesRecord, presentId, type Save } from '@/records/queue';

import { isCopy, LEAD_CHANGE_PART, LEAD_PART, pendingLeads } from '../pendingQueue';
import { waitingMarks } from './conversion';
import type { LeadFields } from './rows';

/** What waits to be sent for leads. To the user it is saved, so readers lay it over what the backend answers. */

const withSave = (lead: Lead, save: Save): Lead => {
  if (save.refused !== undefined) return { ...lead, _refused: save.refused };
  if (pendingLeads.staysHere(save)) return lead;
  const changes = save.parts.filter(({ kind }) => kind === LEAD_CHANGE_PART).map(({ data }) => data);
  return { ...lead, ...(Object.assign({}, ...changes) as LeadFields), id: lead.id, _pendingSync: true };
};

async function readWaiting() {
  const saves = await pendingLeads.list();
  const byLead = new Map<string, Save[]>();
  for (const save of saves) {
    const id = presentId(save.id);
    byLead.set(id, [...(byLead.get(id) ?? []), save]);
  }
  const marks = await waitingMarks();
  const withSaves = (lead: Lead): Lead => {
    const mark = marks.get(lead.id);
    const saved = (byLead.get(lead.id) ?? []).reduce(withSave, { ...lead });
    return withoutSealed(mark ? { ...saved, ...mark, _pendingSync: true } : saved);
  };
  return { saves, withSaves };
}

/** Copies, which callers may change. */
export async function asSaved(leads: readonly Lead[]): Promise<Lead[]> {
  return leads.map((await readWaiting()).withSaves);
}

/** The whole list: the new ones first, then what the backend has answered, without those that stand there already. */
export async function withNewLeads(leads: readonly Lead[]): Promise<Lead[]> {
  const { saves, withSaves } = await readWaiting();
  const account = await presentAccount();
  const creates = saves.flatMap(({ id, parts, time }) =>
    parts
      .filter(({ kind }) => kind === LEAD_PART)
      .map((part) => ({ id: presentId(id), part, time, data: part.data as LeadFields })),
  );
  const ids = new Set(creates.flatMap(({ id, data }) => [id, data.id]));
  const names = new Set(creates.map(({ data }) => data.name ?? data.customer_name));
  const mayBe = (lead: Lead) =>
    creates.some(({ part, data, time }) => !isFresh(part) && isCopy(lead, data, time, account));
  const isMade = (lead: Lead) => ids.has(lead.id) || (names.has(lead.name) && mayBe(lead));
  const made = saves.filter(makesRecord).map(({ id, view }) => ({ ...view, id: presentId(id) }) as Lead);
  return [...made, ...leads.filter((lead) => !isMade(lead))].map(withSaves);
}

export const getPendingLeadCreateViews = (): Promise<Lead[]> => withNewLeads([]);
