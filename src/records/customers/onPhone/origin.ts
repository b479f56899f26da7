import type { Customer } from '@/records/base/types';
import { isPendingId } from '@/records/queue';

/**
 * Tells where a customer is stored: in the offline edition on the phone, otherwise depending on its id and
 * status.
 */

/** Tells whether a customer exists only on this phone, in either edition. */
export const isLocalOnlyId = (id: string): boolean => id.startsWith('draft_') || id.startsWith('local_');

/** Tells whether a customer isn't on the backend yet. Only this phone's user can be its owner. */
export const isUnsentId = (id: string): boolean => isLocalOnlyId(id) || isPendingId(id);

export const DRAFT_STATUS = '暂存';
export const isDraftStatus = (status: unknown): boolean => status === DRAFT_STATUS || status === 'draft';

/**
 * "暂存" saves unfinished changes of an existing customer as a row of their own. Only reads that ask for such
 * rows get them.
 */
export interface Wanted {
  unfinishedChanges?: boolean;
}

export const customersAmong = (rows: Customer[], { unfinishedChanges = false }: Wanted = {}): Customer[] =>
  unfinishedChanges ? rows : rows.filter(({ draft_of }) => !draft_of);

export const isDraftLike = ({ id, isDraft, status }: Customer): boolean =>
  Boolean(isDraft) || isDraftStatus(status) || String(id).startsWith('draft_');
