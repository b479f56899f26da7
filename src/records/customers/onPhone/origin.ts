import type { Customer } from '@/records/base/types';
import { isPendingId } from '@/records/queue';

/** Where a customer lives: on the phone in the offline edition, else as its id and status tell. */

/** Known to this phone only, in either edition. */
export const isLocalOnlyId = (id: string): boolean => id.startsWith('draft_') || id.startsWith('local_');

/** Not on the backend yet: nobody but this phone's user can be its owner. */
export const isUnsentId = (id: string): boolean => isLocalOnlyId(id) || isPendingId(id);

export const DRAFT_STATUS = '暂存';
export const isDraftStatus = (status: unknown): boolean => status === DRAFT_STATUS || status === 'draft';

/** "暂存" keeps unfinished changes of a customer that exists as a row beside it. Only the reads that want it get it. */
export interface Wanted {
  unfinishedChanges?: boolean;
}

export const customersAmong = (rows: Customer[], { unfinishedChanges = false }: Wanted = {}): Customer[] =>
  unfinishedChanges ? rows : rows.filter(({ draft_of }) => !draft_of);

export const isDraftLike = ({ id, isDraft, status }: Customer): boolean =>
  Boolean(isDraft) || isDraftStatus(status) || String(id).startsWith('draft_');
