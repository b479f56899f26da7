import { currentAccount } from '@/core/session/account';
import type { Lead } from '@/records/base/leadTypes';
import { withoutSealed } from '@/records/base/sealedText';
import { createsRecord, isNeverSent, type Part, presentId, withUnsentSaves } from '@/records/queue';

import { isCopy, LEAD_CHANGE_PART, LEAD_PART, pendingLeads } from '../pendingQueue';
import { pendingConversions } from './conversion';
import type { LeadFields } from './rows';

/** Leads as the user has saved them: changes still waiting are applied to what the backend has answered. */

const withPart = (lead: Lead, { kind, data }: Part): Lead =>
  kind === LEAD_CHANGE_PART ? { ...lead, ...data, id: lead.id } : lead;

async function readWaiting() {
  const saves = await pendingLeads.list();
  const conversions = await pendingConversions();
  const withSaves = withUnsentSaves(pendingLeads, saves, withPart);
  const withAll = (lead: Lead): Lead => {
    const conversion = conversions.get(lead.id);
    return withoutSealed({ ...withSaves(lead), ...(conversion && { ...conversion, _pendingSync: true }) });
  };
  return { saves, withAll };
}

/** Returns copies, which callers may modify. */
export async function asSaved(leads: readonly Lead[]): Promise<Lead[]> {
  return leads.map((await readWaiting()).withAll);
}

/**
 * Returns the complete list: waiting new leads first, then the backend's, without those that are copies of a
 * waiting one.
 */
export async function withNewLeads(leads: readonly Lead[]): Promise<Lead[]> {
  const account = await currentAccount();
  const { saves, withAll } = await readWaiting();
  const creates = saves.flatMap(({ id, parts, time }) =>
    parts
      .filter(({ kind }) => kind === LEAD_PART)
      .map((part) => ({ id: presentId(id), part, time, data: part.data as LeadFields })),
  );
  const ids = new Set(creates.flatMap(({ id, data }) => [id, data.id]));
  const names = new Set(creates.map(({ data }) => data.name ?? data.customer_name));
  const mayBe = (lead: Lead) =>
    creates.some(({ part, data, time }) => !isNeverSent(part) && isCopy(lead, data, time, account));
  const hasArrived = (lead: Lead) => ids.has(lead.id) || (names.has(lead.name) && mayBe(lead));
  const created = saves.filter(createsRecord).map(({ id, view }) => ({ ...view, id: presentId(id) }) as Lead);
  return [...created, ...leads.filter((lead) => !hasArrived(lead))].map(withAll);
}

export const getPendingLeadCreateViews = (): Promise<Lead[]> => withNewLeads([]);
