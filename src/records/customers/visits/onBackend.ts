import { mapInPool } from '@/core/lib/async';
import { presentAccount } from '@/core/session/account';
import { givenFields } from '@/records/base/fields';
import { answerOrHeld, type Reading, tellOfPart } from '@/records/base/answers/lateAnswers';
import { withoutSealed } from '@/records/base/sealedText';
import { dayOf } from '@/records/base/times';
import type { NetTimeline, Visit, VisitFields } from '@/records/base/types';
import {
  inRecordTurn,
  isPendingId,
  isRefusedChange,
  makesRecord,
  type Occasion,
  type Part,
  presentId,
  registerPart,
  type Save,
  sendAgain,
  standsForSave,
} from '@/records/queue';

import { changedTimelineBody, newTimelineBody, normNetTimeline } from '../customerMapping';
import {
  addNetTimeline,
  deleteNetTimeline,
  listNetTimelines,
  listNetTimelinesBatch,
  updateNetTimeline,
} from '../networkCustomers';
import { pendingCustomers } from '../pendingQueue';
import { placeOrder } from '../saving';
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
import { invalidateVisitsCache } from './cache';
import { isMadeUp } from './madeUp';
import {
  isUnsentVisit,
  MADE_UP_PART,
  type OfVisit,
  VISIT_CHANGE_PART,
  VISIT_PART,
  VISIT_PICTURES_PART,
  visitChangeParts,
  visitParts,
} from './parts';

/** Visits of the network edition are entries of the backend's timeline; what it has not got yet waits in the queue. */
const MOST_VISITS = 500;

/** To the second: no two visits of a user are alike in it. */
const dateSent = ({ data, sent = data }: Part): string => (sent as VisitFields).visitDate ?? '';

/** Tells of entries of the backend whether one is a visit that was sent with such a date, and whose answer was lost. */
const copyTest =
  (dates: ReadonlySet<string>, account: string) =>
  ({ id, createdBy, createdAt }: NetTimeline): boolean =>
    dates.has(createdAt?.slice(0, 19) ?? '') && String(createdBy) === String(account) && !standsForSave(id);

async function findCopy({ id, part }: Occasion): Promise<NetTimeline | undefined> {
  const day = dayOf(dateSent(part));
  const isCopy = copyTest(new Set([dateSent(part)]), await presentAccount());
  return (await listNetTimelinesBatch([id], { start: day, end: day })).find(isCopy);
}

registerPart(VISIT_PART, {
  async send(occasion) {
    const { id, part, mayBeDone, check } = occasion;
    const copy = mayBeDone ? await findCopy(occasion) : undefined;
    await check();
    if (!copy) return (await addNetTimeline(newTimelineBody(id, part.data)))?.id;
    if (part.sent) await updateNetTimeline(copy.id, changedTimelineBody(part.data));
    return copy.id;
  },
  async undo(occasion) {
    const { part, check } = occasion;
    const made = presentId(part.key);
    const there = made === part.key ? (await findCopy(occasion))?.id : made;
    await check();
    if (there) await deleteNetTimeline(there);
    invalidateVisitsCache();
  },
});

registerPart(VISIT_CHANGE_PART, {
  target: ({ visit }) => presentId(String(visit)),
  fieldOf: (name) => (['visit', 'updated_by'].includes(name) ? null : name),
  async send({ part }) {
    const { visit, ...changes } = part.data as VisitFields & OfVisit;
    const visitDate = changes.visitDate && dayOf(changes.visitDate);
    await updateNetTimeline(presentId(visit), changedTimelineBody({ ...changes, visitDate }));
  },
});

registerPart(MADE_UP_PART, {
  async send({ id, part, check }) {
    const { madeUp, day } = part.data as { madeUp: string; day: string };
    const entries = await listNetTimelinesBatch([id], { start: day, end: day });
    const entry = entries.find((one) => one.id === presentId(madeUp));
    await check();
    // Another phone may have written there meanwhile.
    if (entry && isMadeUp(normNetTimeline(entry))) await deleteNetTimeline(entry.id);
    invalidateVisitsCache();
  },
});

/** An entry as the backend would answer it, from what is sent. */
function visitFrom({ key, data }: Part, save: Save): Visit {
  const customerId = presentId(save.id);
  const { customer_id: _, ...body } = newTimelineBody(customerId, data);
  const createdAt = ((data.visitDate as string | null) ?? save.time) || save.time;
  return normNetTimeline({ ...body, createdBy: save.account, id: key, customerId, createdAt });
}

interface Waiting {
  /** New ones, the newest first. */
  visits: Visit[];
  /** An answered visit with what waits for it laid over. */
  asSaved(visit: Visit): Visit;
  /** It has given way to one that waits or has just been sent. */
  isReplaced(visit: Visit): boolean;
  isMade(entry: NetTimeline): boolean;
}

async function readWaiting(isStrict: boolean, given?: readonly Save[]): Promise<Waiting> {
  const saves = given ?? (await (isStrict ? pendingCustomers.listStrict : pendingCustomers.list)());
  const account = await presentAccount();
  const parts = saves.flatMap((save) =>
    save.parts.map((part) => ({ save, part: { ...part, data: withoutSealed(part.data) } })),
  );
  const made = parts.filter(({ part }) => part.kind === VISIT_PART);
  // There may be thousands of visits: each finds its changes at once.
  const changes = new Map<string, Part[]>();
  for (const { save, part } of parts) {
    const { visit } = part.data as Partial<OfVisit>;
    // What was refused with its new visit stands in that still, and a list of pictures holds what a later one builds on.
    const isShown =
      save.refused === undefined ||
      part.kind === VISIT_PICTURES_PART ||
      save.parts.some(({ key }) => key === visit);
    if (visit === undefined || !isShown) continue;
    changes.set(presentId(visit), [...(changes.get(presentId(visit)) ?? []), part]);
  }
  const asSaved = (visit: Visit): Visit =>
    (changes.get(presentId(visit.id)) ?? []).reduce((before, { kind, data }) => {
      const { visit: _, images, ...others } = data as VisitFields & OfVisit;
      if (kind === VISIT_PICTURES_PART) return { ...before, images, _pendingSync: true };
      const own = { ...(images && { images }), ...others };
      return normVisit(before, own);
    }, visit);
  const refused = new Set<unknown>(
    made.filter(({ save }) => isRefusedChange(save)).map(({ part }) => part.key),
  );
  const replaced = new Set(
    parts
      .filter(({ part }) => part.kind === MADE_UP_PART && !refused.has(part.after))
      .map(({ part }) => presentId(String(part.data.madeUp))),
  );
  const ids = new Set(made.map(({ part }) => presentId(part.key)));
  const isCopy = copyTest(new Set(made.map(({ part }) => dateSent(part))), account);
  return {
    visits: made
      .filter(({ part }) => !part.isUndone)
      .map(({ save, part }) => {
        const visit = asSaved(visitFrom(part, save));
        // With its new customer it waits for that, and counts like it.
        return isRefusedChange(save)
          ? { ...visit, _refused: save.refused }
          : { ...visit, _pendingSync: true };
      })
      .reverse(),
    asSaved,
    isReplaced: ({ id }) => replaced.has(presentId(id)),
    isMade: (entry) => ids.has(entry.id) || isCopy(entry),
  };
}

/** Both spellings of what the changes name. */
function normVisit(visit: Visit, changes: VisitFields): Visit {
  const { visitDate, visitType, nextVisitDate, ...rest } = changes;
  return {
    ...visit,
    ...rest,
    ...(visitDate && { visitDate, visit_date: visitDate }),
    ...(visitType && { visitType, visit_type: visitType }),
    ...(nextVisitDate !== undefined && { nextVisitDate, next_visit_date: nextVisitDate }),
    _pendingSync: true,
  };
}

const joined = ({ visits, asSaved, isReplaced, isMade }: Waiting, entries: readonly NetTimeline[]): Visit[] =>
  [
    ...visits,
    ...entries.filter((entry) => !isMade(entry)).map((entry) => asSaved(normNetTimeline(entry))),
  ].filter((visit) => !isReplaced(visit));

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

export async function addVisitOnBackend(customerId: string, visit: VisitFields): Promise<string> {
  const { visitIds } = await placeOrder({ id: customerId, visits: [visit] });
  invalidateVisitsCache();
  return visitIds[0]!;
}

/** The save that a new visit waits in. */
async function saveOfVisit(visitId: string): Promise<Save | undefined> {
  if (!isUnsentVisit(presentId(visitId))) return undefined;
  const isIt = ({ key, kind, isUndone }: Part) => kind === VISIT_PART && key === visitId && !isUndone;
  return (await pendingCustomers.listStrict(({ parts }) => parts.some(isIt)))[0];
}

/**
 * What is to be sent for a changed visit, with its customer's other changes; null when there is no such visit. One that
 * the backend has refused is tried again at once: then nothing is left, but it may wait for its answer.
 */
export async function partsOfChangedVisit(
  visitId: string,
  changes: VisitFields,
): Promise<{ parts: Part[]; isWaiting: boolean } | null> {
  const waiting = await saveOfVisit(visitId);
  const present = presentId(visitId);
  if (!waiting && isUnsentVisit(present)) return null;
  // Where its new customer was refused, the change stands behind both.
  if (waiting?.refused === undefined || makesRecord(waiting))
    return { parts: visitChangeParts(present, changes), isWaiting: false };
  const isOld = ({ kind }: Part) => kind === VISIT_PICTURES_PART && changes.images !== undefined;
  const changed = (save: Save, taken: readonly Part[]): Save => ({
    ...save,
    parts: save.parts.flatMap((part) => {
      if (part.key !== present) return isOld(part) ? [] : [part];
      const all = [part, ...taken].map(({ data: { visit: _, ...data } }) => data);
      return visitParts(waiting.id, Object.assign({}, ...all, givenFields(changes), { id: present }));
    }),
  });
  const { isWaiting } = await sendAgain(
    pendingCustomers,
    waiting.key,
    changed,
    (part) => part.data.visit === present && (part.kind === VISIT_CHANGE_PART || isOld(part)),
  );
  return { parts: [], isWaiting };
}

/** False when there is no such visit. */
export async function updateVisitOnBackend(visitId: string, changes: VisitFields): Promise<boolean> {
  const own = visitId ? await partsOfChangedVisit(visitId, changes) : null;
  if (!own) return false;
  const customer = await saveOfVisit(visitId);
  // Without its customer the visit is a record of its own: its changes stay in their order.
  await placeOrder({ id: customer?.id ?? `visit_${presentId(visitId)}`, parts: own.parts });
  invalidateVisitsCache();
  return true;
}

export async function deleteVisitOnBackend(visitId: string): Promise<void> {
  const isTakenBack = isUnsentVisit(presentId(visitId)) && (await pendingCustomers.undo(visitId));
  const present = presentId(visitId);
  if (!isTakenBack && !isUnsentVisit(present)) {
    await deleteNetTimeline(present);
    // What waits for it would be refused.
    const isOfIt = ({ data: { visit } }: Part) => visit !== undefined && presentId(String(visit)) === present;
    await pendingCustomers.changeParts((part) => (isOfIt(part) ? [] : part)).catch(() => undefined);
  }
  invalidateVisitsCache();
}

const ofVisits = [VISIT_PART, VISIT_CHANGE_PART, VISIT_PICTURES_PART, MADE_UP_PART];

/** Hands all visits of one customer to another, with what waits for them; fails when one could not be moved. */
export const moveVisitsOnBackend = (fromId: string, toId: string): Promise<void> =>
  // None is on its way meanwhile.
  inRecordTurn(fromId, async () => {
    const from = presentId(fromId);
    if (!isPendingId(from)) await moveEntries(from, toId);
    await pendingCustomers.handOver(from, toId, ({ kind }) => ofVisits.includes(kind));
    invalidateVisitsCache();
  });

async function moveEntries(from: string, toId: string): Promise<void> {
  const moved = new Set<string>();
  for (;;) {
    const entries = await listNetTimelines(from, { limit: MOST_VISITS });
    if (entries.length === 0) return;
    const to = presentId(toId);
    if (isPendingId(to)) throw new Error('该客户尚未同步到服务器，请联网后再合并');
    for (const { id } of entries) {
      if (moved.has(id)) throw new Error('跟进记录未能转移');
      await updateNetTimeline(id, { customer_id: to });
      moved.add(id);
    }
  }
}
