import { registerMemoryCache } from '@/core/storage/memoryCaches';
import type { Lead } from '@/records/base/leadTypes';

import { type LeadFields, withTwins } from './rows';

/**
 * The leads as the backend has last answered them, with what it has taken since. When it cannot be reached, every
 * screen still knows the leads that one of them has shown. In memory only, and gone with the session.
 */
interface Answered {
  /** Null for one that is gone. */
  lead: Lead | null;
  /** The number of the last write that has changed it. */
  write: number;
}

let answered = new Map<string, Answered>();
let writes = 0;
registerMemoryCache(() => (answered = new Map()));

/** To be called before a request: its answer then reaches neither a later session nor a lead written meanwhile. */
export function expectLeads(): (leads: readonly Lead[], options?: { areAll: boolean }) => void {
  const [mine, askedAt] = [answered, writes];
  const isNewer = (id: string) => (mine.get(id)?.write ?? 0) > askedAt;
  return (leads, options) => {
    if (options?.areAll) for (const id of mine.keys()) if (!isNewer(id)) mine.delete(id);
    for (const lead of leads) if (!isNewer(lead.id)) mine.set(lead.id, { lead, write: askedAt });
  };
}

export function noteWritten(id: string, changes: LeadFields): void {
  const lead = answered.get(id)?.lead;
  if (lead) answered.set(id, { lead: { ...lead, ...withTwins(changes), id }, write: ++writes });
}

export function noteGone(ids: readonly string[]): void {
  for (const id of ids) answered.set(id, { lead: null, write: ++writes });
}

/** `otherwise` is for one that the backend has not spoken of. */
export function answeredLead(id: string, otherwise: Lead | null): Lead | null {
  const found = answered.get(id);
  return found ? found.lead : otherwise;
}

export const answeredLeads = (): Lead[] => [...answered.values()].flatMap(({ lead }) => lead ?? []);
