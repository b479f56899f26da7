import { mapInPool } from '@/core/lib/async';
import { answerOrCached, notifyPartialAnswer } from '@/records/base/answers/lateAnswers';
import type { NetTimeline, Visit } from '@/records/base/types';
import { presentId, type Save } from '@/records/queue';

import {
  allCachedVisits,
  visitCache,
  cachedVisitsOf,
  expectVisitsOf,
  expectVisitsOfAll,
  completeVisitsTest,
} from './visitCache';
import { pendingCustomers } from './pendingQueue';
import { listNetTimelines, listNetTimelinesBatch, MOST_VISITS } from './timeline';
import { withWaiting } from './waitingVisits';
import { listAllNetCustomers } from './wholeList';
import { isUnsentId } from '../onPhone/origin';

/**
 * Reads visits in the network edition. The queue is always read first: a visit that is sent in the meantime is
 * then either in the queue or in the backend's answer.
 */

async function askVisitsOf(customerId: string): Promise<NetTimeline[]> {
  if (isUnsentId(customerId)) return [];
  const remember = expectVisitsOf([customerId]);
  const entries = await listNetTimelines(customerId, { limit: MOST_VISITS });
  remember(entries);
  return entries;
}

/**
 * Reads one customer's visits, including refused ones, which the user can see there. Fails if they can't be
 * read.
 */
export async function readVisitsOnBackend(customerId: string): Promise<Visit[]> {
  const saves = await pendingCustomers.listStrict();
  const id = presentId(customerId);
  return withWaiting(await askVisitsOf(id), saves, id);
}

export interface ShownVisits {
  visits: Visit[];
  /** False while the backend hasn't answered. The visits are then cached ones. */
  isWhole: boolean;
}

/**
 * Reads one customer's visits for a screen. If none are cached, this waits for the backend and may fail, unless
 * they `mayBeMissing`.
 */
export async function readShownVisitsOnBackend(
  customerId: string,
  { mayBeMissing }: { mayBeMissing: boolean },
): Promise<ShownVisits> {
  const saves = await pendingCustomers.list();
  const id = presentId(customerId);
  const { value, isAnswered } = await answerOrCached(
    `visits ${id}`,
    () => askVisitsOf(id),
    () => cachedVisitsOf(id) ?? (mayBeMissing ? [] : null),
  );
  return { visits: await withWaiting(value, saves, id), isWhole: isAnswered };
}

/**
 * Returns one customer's cached and unsent visits, without a request to the backend: a save has to be stored
 * first.
 */
export async function readVisitsAtHand(customerId: string): Promise<Visit[]> {
  const saves = await pendingCustomers.list();
  const id = presentId(customerId);
  return withWaiting(cachedVisitsOf(id) ?? [], saves, id);
}

const countable = async (entries: readonly NetTimeline[], saves: readonly Save[]): Promise<Visit[]> =>
  (await withWaiting(entries, saves)).filter(({ _refused }) => _refused === undefined);

/** Name of the request for all customers' visits. */
export const ALL_VISITS = 'visits';

/** Number of customers at the top of the list, whose visits are loaded first. */
const FIRST_GROUP = 100;
/** Number of customers for each request, and of parallel requests, to make good use of a slow connection. */
const GROUP = 500;
const GROUPS_AT_ONCE = 4;

async function askVisitsInGroups(ids: readonly string[]): Promise<NetTimeline[]> {
  if (ids.length === 0) return [];
  const rememberAll = expectVisitsOfAll();
  const ask = async (group: readonly string[]) => {
    const remember = expectVisitsOf(group);
    const found = await listNetTimelinesBatch(group);
    remember(found);
    return found;
  };
  const first = await ask(ids.slice(0, FIRST_GROUP));
  const others = Array.from({ length: Math.ceil((ids.length - FIRST_GROUP) / GROUP) }, (_, at) =>
    ids.slice(FIRST_GROUP + at * GROUP, FIRST_GROUP + (at + 1) * GROUP),
  );
  if (others.length > 0) notifyPartialAnswer(ALL_VISITS);
  // The first group has just been loaded, so the connection works: retry a failed group instead of failing as a
  // whole.
  const found = await mapInPool(others, GROUPS_AT_ONCE, (group) => ask(group).catch(() => ask(group)));
  rememberAll();
  return [first, ...found].flat();
}

export async function readAllVisitsOnBackend(): Promise<Visit[]> {
  const saves = await pendingCustomers.listStrict();
  const entries = await askVisitsInGroups((await listAllNetCustomers()).map(({ id }) => id).filter(Boolean));
  return countable(entries, saves);
}

/**
 * Returns all customers' cached and unsent visits, without a request to the backend. Null until it has sent
 * everybody's.
 */
export async function readKnownVisits(): Promise<Visit[] | null> {
  const saves = await pendingCustomers.list();
  const answered = allCachedVisits();
  return answered && countable(answered, saves);
}

/**
 * Works like `readKnownVisits`, with the visits known so far. `areKnownOf` tells whether all visits of a
 * customer are among them; visits that arrive later don't count.
 */
export async function readVisitsSoFar(): Promise<{
  visits: Visit[];
  areKnownOf: (customerId: string) => boolean;
}> {
  const saves = await pendingCustomers.list();
  const areAnsweredOf = completeVisitsTest();
  const visits = await countable(visitCache.all() ?? [], saves);
  return { visits, areKnownOf: (customerId) => isUnsentId(customerId) || areAnsweredOf(customerId) };
}
