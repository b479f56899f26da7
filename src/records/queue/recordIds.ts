import { inTurn } from '@/core/lib/async';

/**
 * A record made without network has an id of the phone until the backend gives it its own. Screens may hold on to the
 * first one: it stands for the second until the app ends.
 */
const given = new Map<string, string>();

/** A create of the network edition that waits for the network. */
export const isPendingId = (id: string): boolean => id.startsWith('pending_');

export const presentId = (id: string): string => given.get(id) ?? id;

export const rememberId = (temporaryId: string, id: string): void => void given.set(temporaryId, id);

/**
 * What is sent for one record goes one after the other, so that an older change never arrives after a newer one. A
 * work must not ask for the turn of its own record again.
 */
export const inRecordTurn = <Result>(id: string, work: () => Promise<Result>): Promise<Result> =>
  inTurn(`record ${id}`, work);
