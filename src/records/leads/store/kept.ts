import { jsonList } from '@/core/storage/jsonEntry';
import type { Lead } from '@/records/base/leadTypes';
import { encryptWaiting, preparePiiKey } from '@/records/base/piiCrypto';

import { PENDING_LEADS_KEY, type PendingLeadOp, staysOnPhone } from '../pendingQueue';

/**
 * Leads that are to stay on this phone have a row in its table, for the offline edition, and a create in the queue that
 * is never sent, for the network edition. Both change together, whoever is signed in: the row belongs to no account.
 */
export type KeptLead = PendingLeadOp;

const queue = jsonList<KeptLead>(PENDING_LEADS_KEY, { unreadableIsEmpty: true });
const isKept = ({ payload }: KeptLead) => staysOnPhone(payload);

export const rowIdOf = ({ id, payload }: KeptLead): string => String(payload.id ?? id);

/** Screens know such a lead by either id. */
export const hasId =
  (id: string) =>
  (lead: KeptLead): boolean =>
    lead.id === id || rowIdOf(lead) === id;

/** For display. */
export const readKeptLeads = async (): Promise<KeptLead[]> => (await queue.read()).filter(isKept);

/** The work gets the leads as they are stored, and may answer the very list it was given. */
export async function changeKeptLeads(work: (kept: KeptLead[]) => Promise<KeptLead[]>): Promise<void> {
  await preparePiiKey();
  await queue.change(async (ops) => {
    const before = ops.filter(isKept);
    const after = await work(before);
    return after === before ? ops : [...ops.filter((op) => !isKept(op)), ...encryptWaiting(after)];
  });
}

/** Tells which leads are to stay here: by their mark or, where a record does not carry it, by their id. */
export async function isKeptLead(): Promise<(lead: Partial<Lead>) => boolean> {
  const kept = (await queue.readStrict()).filter(isKept);
  const ids = new Set(kept.flatMap((lead) => [lead.id, rowIdOf(lead)]));
  return ({ id, visibility }) => visibility === 'self' || (!visibility && ids.has(String(id)));
}
