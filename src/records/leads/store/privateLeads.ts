import type { Lead } from '@/records/base/leadTypes';
import type { Save } from '@/records/queue';

import { pendingLeads } from '../pendingQueue';

/**
 * Private leads, which stay on this phone. Each has a row in the phone's table, for the offline edition, and a
 * save in the queue that is never sent, for the network edition. Both change together, whoever is signed in,
 * since the row belongs to no account.
 */
export type PrivateLead = Save;

export const fieldsOf = ({ parts }: PrivateLead): Partial<Lead> => parts[0]!.data;

export const rowIdOf = (lead: PrivateLead): string => String(fieldsOf(lead).id ?? lead.id);

/** Screens may use either of the two ids. */
export const hasId =
  (id: string) =>
  (lead: PrivateLead): boolean =>
    lead.id === id || rowIdOf(lead) === id;

/** Returns the private leads as they are stored, with their personal fields encrypted. */
export const readPrivateLeads = pendingLeads.listStaying;

/** The callback may return the same list it was given when nothing changes. */
export const changePrivateLeads = pendingLeads.changeStaying;

/** Returns a test for private leads: by `visibility` or, for records without that field, by id. */
export async function privateLeadTest(): Promise<(lead: Partial<Lead>) => boolean> {
  const ids = new Set((await readPrivateLeads()).flatMap((lead) => [lead.id, rowIdOf(lead)]));
  return ({ id, visibility }) => visibility === 'self' || (!visibility && ids.has(String(id)));
}
