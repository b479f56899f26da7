import type { Lead } from '@/records/base/leadTypes';
import type { Save } from '@/records/queue';

import { pendingLeads } from '../pendingQueue';

/**
 * Leads that are to stay on this phone have a row in its table, for the offline edition, and a save in the queue that is
 * never sent, for the network edition. Both change together, whoever is signed in: the row belongs to no account.
 */
export type KeptLead = Save;

export const fieldsOf = ({ parts }: KeptLead): Partial<Lead> => parts[0]!.data;

export const rowIdOf = (kept: KeptLead): string => String(fieldsOf(kept).id ?? kept.id);

/** Screens know such a lead by either id. */
export const hasId =
  (id: string) =>
  (kept: KeptLead): boolean =>
    kept.id === id || rowIdOf(kept) === id;

/** Personal fields are as they are stored. */
export const readKeptLeads = pendingLeads.listStaying;

/** The work may answer the very list it was given. */
export const changeKeptLeads = pendingLeads.changeStaying;

/** Tells which leads are to stay here: by their mark or, where a record does not carry it, by their id. */
export async function isKeptLead(): Promise<(lead: Partial<Lead>) => boolean> {
  const ids = new Set((await readKeptLeads()).flatMap((kept) => [kept.id, rowIdOf(kept)]));
  return ({ id, visibility }) => visibility === 'self' || (!visibility && ids.has(String(id)));
}
