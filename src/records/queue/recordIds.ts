import { inTurn } from '@/core/lib/async';
import { keyValue } from '@/platform/keyValue';

/**
 * A record made on the phone has an id of the phone until the backend gives it its own. Screens and stored records may
 * hold on to the first one: it stands for the second, also after a restart.
 */
const RECORD_IDS = 'record_ids';
const MOST_KEPT = 2000;
/** The newest pairs lie beside the others, which are written once for as many. */
const NEW_IDS = 'record_ids_new';
const MOST_NEW = 50;

/** Files that only these entries name are needed no more: they were sent. */
export const ID_ENTRIES: readonly string[] = [RECORD_IDS, NEW_IDS];

export type IdPair = readonly [onPhone: string, onBackend: string];

/** The oldest first. */
const given = new Map<string, string>();
/** Those that are not in the long entry. */
let newest: readonly IdPair[] = [];
const formerly = new Map<string, string>();

/** A create of the network edition that the backend has not answered yet. */
export const isPendingId = (id: string): boolean => id.startsWith('pending_');

/**
 * The backend's id of a record, as soon as there is one. A search reads the queue first and asks for the id then: a
 * customer who arrives in between would otherwise be found in neither.
 */
export const presentId = (id: string): string => given.get(id) ?? id;

/** Whether this phone has made the record: then it is no copy of something that still waits. */
export const standsForSave = (id: string): boolean => formerly.has(id);

function rememberId(onPhone: string, onBackend: string): void {
  given.set(onPhone, onBackend);
  formerly.set(onBackend, onPhone);
}

let reading: Promise<void> | null = null;

/**
 * Asked for at the start and by each read of the queue; who compares ids before either awaits it. Fails when they cannot be
 * read; the next call tries again.
 */
export function recordIdsRead(): Promise<void> {
  return (reading ??= read().catch((error: unknown) => {
    reading = null;
    throw error;
  }));
}

async function read(): Promise<void> {
  const [older, stored] = (await keyValue.getMany(ID_ENTRIES)).map(parsed);
  newest = [...stored!, ...newest];
  for (const pair of [...older!, ...stored!, ...given]) {
    given.delete(pair[0]);
    rememberId(...pair);
  }
}

function parsed(text: string | null): IdPair[] {
  try {
    const pairs: unknown = JSON.parse(text || '[]');
    return Array.isArray(pairs) ? (pairs as IdPair[]) : [];
  } catch {
    return [];
  }
}

/** Stores entries together with ids that were just given: all of it or nothing. */
export const storeWithIds = (
  entries: readonly (readonly [key: string, text: string])[],
  made: readonly IdPair[] = [],
): Promise<void> =>
  inTurn(RECORD_IDS, async () => {
    if (made.length === 0) return keyValue.setMany(entries);
    // Known in this run also when the phone is too full for the write: nobody is made twice.
    for (const pair of made) rememberId(...pair);
    await recordIdsRead();
    newest = [...newest, ...made];
    const areFew = newest.length <= MOST_NEW;
    const all = [...given].slice(-MOST_KEPT);
    await keyValue.setMany([
      ...entries,
      ...(areFew ? [] : [[RECORD_IDS, JSON.stringify(all)] as const]),
      [NEW_IDS, JSON.stringify(areFew ? newest : [])],
    ]);
    if (!areFew) newest = [];
  });

/** Of five photos three arrive before the line is lost: only two are sent again. */
export const keepIds = (made: readonly IdPair[]): Promise<void> => storeWithIds([], made);

/**
 * Requests for one record go one after the other, so that an older number never arrives after a newer one. Both of its
 * ids have one turn. A work must not ask for the turn of its own record again.
 */
export const inRecordTurn = <Result>(id: string, work: () => Promise<Result>): Promise<Result> =>
  inTurn(`record ${formerly.get(id) ?? id}`, work);

const followers: (() => Promise<unknown>)[] = [];

/** For stores whose records name others: puts `presentId` in the place of each id that the phone has given. */
export const registerIdFollower = (follow: () => Promise<unknown>): void => void followers.push(follow);

/** For their lists: the very same one when its records already name the present ids. */
export const withPresentIds = <Item>(items: Item[], field: keyof Item): Item[] => {
  const isPast = (item: Item) => presentId(String(item[field])) !== String(item[field]);
  return items.some(isPast)
    ? items.map((item) => (isPast(item) ? { ...item, [field]: presentId(String(item[field])) } : item))
    : items;
};

/** A list that can't be written now follows after the next start; until then its readers go by `presentId`. */
export async function followIds(): Promise<void> {
  for (const follow of followers)
    await follow().catch((error: unknown) => console.warn('[pendingSync] 编号未能更新:', error));
}
