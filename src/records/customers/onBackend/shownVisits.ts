import { mapInPool } from '@/core/lib/async';
import { answerOrHeld, tellOfPart } from '@/records/base/answers/lateAnswers';
import type { NetTimeline, Visit } from '@/records/base/types';
import { presentId, type Save } from '@/records/queue';

import {
  allAnsweredVisits,
  answeredVisits,
  answeredVisitsOf,
  expectVisitsOf,
  expectVisitsOfAll,
  visitsAnsweredOf,
} from './answeredVisits';
import { pendingCustomers } from './pendingQueue';
import { listNetTimelines, listNetTimelinesBatch, MOST_VISITS } from './timeline';
import { withWaiting } from './waitingVisits';
import { listAllNetCustomers } from './wholeList';
import { isUnsentId } from '../onPhone/origin';

/**
 * The visits of the network edition. The queue is always read first: a visit that is sent meanwhile is then found there or
 * among the answers.
 */

async function askVisitsOf(customerId: string): Promise<NetTimeline[]> {
  if (isUnsentId(customerId)) return [];
  const remember = expectVisitsOf([customerId]);
  const entries = await listNetTimelines(customerId, { limit: MOST_VISITS });
  remember(entries);
  return entries;
}

/** One customer's, with those that were refused: the user reads them there. Fails when they cannot be read. */
export async function readVisitsOnBackend(customerId: string): Promise<Visit[]> {
  const saves = await pendingCustomers.listStrict();
  const id = presentId(customerId);
  return withWaiting(await askVisitsOf(id), saves, id);
}

export interface ShownVisits {
  visits: Visit[];
  /** False while the backend has not answered: then they are those that it has answered before. */
  isWhole: boolean;
}

/** The same for screens. When nothing is known of them, it waits and may fail, unless they `mayBeMissing`. */
export async function readShownVisitsOnBackend(
  customerId: string,
  { mayBeMissing }: { mayBeMissing: boolean },
): Promise<ShownVisits> {
  const saves = await pendingCustomers.list();
  const id = presentId(customerId);
  const { value, isAnswered } = await answerOrHeld(
    `visits ${id}`,
    () => askVisitsOf(id),
    () => answeredVisitsOf(id) ?? (mayBeMissing ? [] : null),
  );
  return { visits: await withWaiting(value, saves, id), isWhole: isAnswered };
}

/** The same for a save, which asks nothing before it is stored: those that wait, and those that were answered before. */
export async function readVisitsAtHand(customerId: string): Promise<Visit[]> {
  const saves = await pendingCustomers.list();
  const id = presentId(customerId);
  return withWaiting(answeredVisitsOf(id) ?? [], saves, id);
}

const countable = async (entries: readonly NetTimeline[], saves: readonly Save[]): Promise<Visit[]> =>
  (await withWaiting(entries, saves)).filter(({ _refused }) => _refused === undefined);

/** The question for those of all customers. */
export const ALL_VISITS = 'visits';

/** Those at the top of the list, which show first. */
const FIRST_GROUP = 100;
/** So many customers' visits are asked for in one request, and so many requests use a line on which each takes its time. */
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
  if (others.length > 0) tellOfPart(ALL_VISITS);
  // A bad line that has carried the first group may lose one of the others: that alone is asked for again.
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
 * Of all customers, without asking the backend: those that wait for it, and those that it has answered before. Null when
 * it has not yet told of everybody's.
 */
export async function readKnownVisits(): Promise<Visit[] | null> {
  const saves = await pendingCustomers.list();
  const answered = allAnsweredVisits();
  return answered && countable(answered, saves);
}

/** The same as far as it has told of them, and of which customers these are all: those that come later are not among them. */
export async function readVisitsSoFar(): Promise<{
  visits: Visit[];
  areKnownOf: (customerId: string) => boolean;
}> {
  const saves = await pendingCustomers.list();
  const areAnsweredOf = visitsAnsweredOf();
  const visits = await countable(answeredVisits.all() ?? [], saves);
  return { visits, areKnownOf: (customerId) => isUnsentId(customerId) || areAnsweredOf(customerId) };
}
