import { inTurn } from '@/core/lib/async';
import { keyValue } from '@/platform/keyValue';
import { readStoredList } from '@/records/base/fields';

/**
 * A record created on the phone has a temporary id until the backend assigns its own. Screens and stored
 * records may keep using the temporary one, even after a restart.
 */
const RECORD_IDS = 'record_ids';
const MOST_KEPT = 2000;
/** The newest pairs have an entry of their own, so that the long one is only rewritten after many of them. */
const NEW_IDS = 'record_ids_new';
const MOST_NEW = 50;

/**
 * The entries with these ids. They may contain addresses of files, but only of uploaded ones, which needn't be
 * kept.
 */
export const ID_ENTRIES: readonly string[] = [RECORD_IDS, NEW_IDS];

export type IdPair = readonly [onPhone: string, onBackend: string];

/** The backend's ids by temporary id, oldest first. */
const backendIds = new Map<string, string>();
/** The pairs that aren't in the long entry yet. */
let newest: readonly IdPair[] = [];
const temporaryIds = new Map<string, string>();

/** Tells whether this is the temporary id of a record that is still to be created on the backend. */
export const isPendingId = (id: string): boolean => id.startsWith('pending_');

/**
 * Returns the backend's id of a record as soon as there is one. When searching for a record, read the queue
 * before calling this: otherwise, a customer that arrives in between would be found in neither place.
 */
export const presentId = (id: string): string => backendIds.get(id) ?? id;

/**
 * Tells whether this phone has created the record. Then it can't be the copy of something that is still
 * waiting.
 */
export const wasCreatedHere = (id: string): boolean => temporaryIds.has(id);

function rememberId(onPhone: string, onBackend: string): void {
  backendIds.set(onPhone, onBackend);
  temporaryIds.set(onBackend, onPhone);
}

let reading: Promise<void> | null = null;

/**
 * Reads the stored ids. This is done at the start and by each read of the queue; code that compares ids before
 * that has to await it. Fails if they can't be read, and the next call tries again.
 */
export function recordIdsRead(): Promise<void> {
  return (reading ??= read().catch((error: unknown) => {
    reading = null;
    throw error;
  }));
}

async function read(): Promise<void> {
  const [older, stored] = (await keyValue.getMany(ID_ENTRIES)).map(
    (text) => (readStoredList(text) ?? []) as IdPair[],
  );
  newest = [...stored!, ...newest];
  for (const pair of [...older!, ...stored!, ...backendIds]) {
    backendIds.delete(pair[0]);
    rememberId(...pair);
  }
}

/** Stores entries together with newly assigned ids, either all of it or nothing. */
export const storeWithIds = (
  entries: readonly (readonly [key: string, text: string])[],
  newIds: readonly IdPair[] = [],
): Promise<void> =>
  inTurn(RECORD_IDS, async () => {
    if (newIds.length === 0) return keyValue.setMany(entries);
    // These ids are valid until the app ends even if the phone is too full to store them, so that nothing is
    // created twice.
    for (const pair of newIds) rememberId(...pair);
    await recordIdsRead();
    newest = [...newest, ...newIds];
    const areFew = newest.length <= MOST_NEW;
    const all = [...backendIds].slice(-MOST_KEPT);
    await keyValue.setMany([
      ...entries,
      ...(areFew ? [] : [[RECORD_IDS, JSON.stringify(all)] as const]),
      [NEW_IDS, JSON.stringify(areFew ? newest : [])],
    ]);
    if (!areFew) newest = [];
  });

/**
 * Stores new ids at once. If three of five photos arrive before the connection is lost, only two are sent
 * again.
 */
export const keepIds = (newIds: readonly IdPair[]): Promise<void> => storeWithIds([], newIds);

/**
 * Runs requests for one record one after the other, so that an older value never arrives after a newer one.
 * Both ids of a record share the same turn. `work` must not ask for the turn of the same record again.
 */
export const inRecordTurn = <Result>(id: string, work: () => Promise<Result>): Promise<Result> =>
  inTurn(`record ${temporaryIds.get(id) ?? id}`, work);

const followers: (() => Promise<unknown>)[] = [];

/**
 * Registers a function for a store whose records refer to others. It has to replace temporary ids by
 * `presentId`.
 */
export const registerIdFollower = (follow: () => Promise<unknown>): void => void followers.push(follow);

/** Replaces temporary ids in a list. Returns the same list if there are none. */
export const withPresentIds = <Item>(items: Item[], field: keyof Item): Item[] => {
  const isPast = (item: Item) => presentId(String(item[field])) !== String(item[field]);
  return items.some(isPast)
    ? items.map((item) => (isPast(item) ? { ...item, [field]: presentId(String(item[field])) } : item))
    : items;
};

/**
 * Updates all registered stores. If one can't be written now, the next start does it; until then its readers
 * use `presentId`.
 */
export async function followIds(): Promise<void> {
  for (const follow of followers)
    await follow().catch((error: unknown) => console.warn('[pendingSync] 编号未能更新:', error));
}
