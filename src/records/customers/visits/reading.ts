import { mapInPool } from '@/core/lib/async';
import { answerOrHeld, type Reading, tellOfPart } from '@/records/base/answers/lateAnswers';
import type { NetTimeline, Visit } from '@/records/base/types';
import { presentId } from '@/records/queue';

import { pendingCustomers } from '../pendingQueue';
import { listAllNetCustomers } from '../store/onBackend';
import { isUnsentId } from '../store/origin';
import {
  allAnsweredVisits,
  answeredVisits,
  answeredVisitsOf,
  expectVisitsOf,
  expectVisitsOfAll,
  visitsAnsweredOf,
} from './answered';
import { listNetTimelines, listNetTimelinesBatch, MOST_VISITS } from './onBackend';
import { joined, readWaiting } from './waiting';

/** The visits of the network edition. */

async function askVisitsOf(customerId: string): Promise<NetTimeline[]> {
  const remember = expectVisitsOf([customerId]);
  const entries = await listNetTimelines(customerId, { limit: MOST_VISITS });
  remember(entries);
  return entries;
}

type Ask = (customerId: string) => Promise<Reading<readonly NetTimeline[]>>;

async function readOfCustomer(given: string, isStrict: boolean, ask: Ask): Promise<ShownVisits> {
  const customerId = presentId(given);
  const all = await readWaiting(isStrict);
  const waiting = { ...all, visits: all.visits.filter((visit) => visit.customerId === customerId) };
  if (isUnsentId(customerId)) return { visits: waiting.visits, isWhole: true };
  const { value, isAnswered } = await ask(customerId);
  return { visits: joined(waiting, value), isWhole: isAnswered };
}

/** One customer's, with those that were refused: the user reads them there. Fails when they cannot be read. */
export const readVisitsOnBackend = async (customerId: string): Promise<Visit[]> =>
  (
    await readOfCustomer(customerId, true, async (id) => ({
      value: await askVisitsOf(id),
      isAnswered: true,
    }))
  ).visits;

export interface ShownVisits {
  visits: Visit[];
  /** False while the backend has not answered: then they are those that it has answered before. */
  isWhole: boolean;
}

/** The same for screens. When nothing is known of them, it waits and may fail, unless they `mayBeMissing`. */
export const readShownVisitsOnBackend = (
  customerId: string,
  { mayBeMissing }: { mayBeMissing: boolean },
): Promise<ShownVisits> =>
  readOfCustomer(customerId, false, (id) =>
    answerOrHeld(
      `visits ${id}`,
      () => askVisitsOf(id),
      () => answeredVisitsOf(id) ?? (mayBeMissing ? [] : null),
    ),
  );

/** The same for a save, which asks nothing before it is stored: those that wait, and those that were answered before. */
export const readVisitsAtHand = async (customerId: string): Promise<Visit[]> =>
  (
    await readOfCustomer(customerId, false, async (id) => ({
      value: answeredVisitsOf(id) ?? [],
      isAnswered: false,
    }))
  ).visits;

const countable = (visits: readonly Visit[]) => visits.filter(({ _refused }) => _refused === undefined);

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
  // The line has just carried the first: one that is lost need not cost them all.
  const found = await mapInPool(others, GROUPS_AT_ONCE, (group) => ask(group).catch(() => ask(group)));
  rememberAll();
  return [first, ...found].flat();
}

export async function readAllVisitsOnBackend(): Promise<Visit[]> {
  // What is sent while the backend answers stands here or there.
  const before = await pendingCustomers.listStrict();
  const entries = await askVisitsInGroups((await listAllNetCustomers()).map(({ id }) => id).filter(Boolean));
  return countable(joined(await readWaiting(true, before), entries));
}

const withWaiting = async (answered: readonly NetTimeline[]): Promise<Visit[]> =>
  countable(joined(await readWaiting(false), answered));

/**
 * Of all customers, without asking the backend: those that wait for it, and those that it has answered before. Null when
 * it has not yet told of everybody's.
 */
export async function readKnownVisits(): Promise<Visit[] | null> {
  const answered = allAnsweredVisits();
  return answered && withWaiting(answered);
}

/** The same as far as it has told of them, and of which customers these are all: those that come later are not among them. */
export async function readVisitsSoFar(): Promise<{
  visits: Visit[];
  areKnownOf: (customerId: string) => boolean;
}> {
  const areAnsweredOf = visitsAnsweredOf();
  const visits = await withWaiting(answeredVisits.all() ?? []);
  return { visits, areKnownOf: (customerId) => isUnsentId(customerId) || areAnsweredOf(customerId) };
}
