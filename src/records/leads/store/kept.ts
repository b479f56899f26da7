import type { Lead } from '@/records/base/leadTypes';

import { type PendingLeadOp, readKeptLeads } from '../pendingQueue';

/**
 * Leads that are to stay on this phone have a row in its table, for the offline edition, and a create in the queue that
 * is never sent, for the network edition. Both change together, whoever is signed in: the row belongs to no account.
 */
export type KeptLead = PendingLeadOp;

export const rowIdOf = ({ id, payload }: KeptLead): string => String(payload.id ?? id);

/** Screens know such a lead by either id. */
export const hasId =
  (id: string) =>
  (lead: KeptLead): boolean =>
    lead.id === id || rowIdOf(lead) === id;

/** Tells which leads are to stay here: by their mark or, where a record does not carry it, by their id. */
export async function isKeptLead(): Promise<(lead: Partial<Lead>) => boolean> {
  const kept = await readKeptLeads({ isStrict: true });
  const ids = new Set(kept.flatMap((lead) => [lead.id, rowIdOf(lead)]));
  return ({ id, visibility }) => visibility === 'self' || (!visibility && ids.has(String(id)));
}
