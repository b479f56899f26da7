import { makeId } from '@/core/lib/ids';
import { givenFields } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { NetTimeline, Visit, VisitFields } from '@/records/base/types';
import {
  inRecordTurn,
  isNetworkError,
  type PendingStep,
  presentId,
  registerStepRunner,
  rememberId,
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
import { listAllNetCustomers } from '../store/onBackend';
import { isPendingId } from '../store/origin';
import { invalidateVisitsCache } from './cache';

/**
 * Visits of the network edition are entries of the backend's timeline. Those of a customer that waits for the network
 * wait with it.
 */
const VISIT_STEP = 'visit';
const MOST_VISITS = 500;

const queuedId = (id: string) => id.startsWith('local_visit_');

type Body = ReturnType<typeof newTimelineBody>;

/** An entry as the backend would answer it, from what is sent. */
function entryFrom(id: string, customerId: string, visit: VisitFields): NetTimeline {
  const { customer_id: _, createdBy, ...body } = newTimelineBody(customerId, visit);
  const author = { createdBy: createdBy as string, createdByName: createdBy as string };
  return { ...body, ...author, id, customerId, createdAt: visit.visitDate };
}

async function queuedVisits(isWanted: (customerId: string) => boolean = () => true): Promise<Visit[]> {
  const ops = await pendingCustomers.listStrict((op) => op.steps !== undefined && isWanted(op.id));
  return ops.flatMap(({ id, steps = [] }) =>
    steps
      .filter(({ kind, key, data }) => kind === VISIT_STEP && queuedId(presentId(key)) && !data.isDeleted)
      .map(({ key, data }) => ({ ...normNetTimeline(entryFrom(key, id, data)), _pendingSync: true })),
  );
}

/** Of all customers that wait for the network, the newest first. */
export const readWaitingVisits = async (): Promise<Visit[]> => (await queuedVisits()).reverse();

export async function readVisitsOnBackend(customerId: string, { isStrict = false } = {}): Promise<Visit[]> {
  const orNone = <Item>(reading: Promise<Item[]>) => (isStrict ? reading : reading.catch(() => []));
  const present = presentId(customerId);
  const queued = await orNone(queuedVisits((id) => id === present));
  if (isPendingId(present)) return queued;
  const entries = await orNone(listNetTimelines(present, { limit: MOST_VISITS }));
  return [...queued, ...entries.map((entry) => normNetTimeline(entry))];
}

export async function readAllVisitsOnBackend(): Promise<Visit[]> {
  const ids = (await listAllNetCustomers()).map(({ id }) => id).filter(Boolean);
  const entries = ids.length > 0 ? await listNetTimelinesBatch(ids) : [];
  return [...(await readWaitingVisits()), ...entries.map((entry) => normNetTimeline(entry))];
}

/** Entries whose answer came: each is a visit of its own, also where another one reads the same. */
const heard = new Set<string>();

/** By which an entry is known again, as it is sent and as it is answered. */
const lookOf = (entry: Readonly<Record<string, unknown>>, date: unknown): string =>
  JSON.stringify([
    ...['type', 'content', 'visitResult', 'marketStatus', 'nextVisitDate'].map((field) => entry[field] || ''),
    (entry.mediaUrls as unknown[] | undefined)?.length ?? 0,
    dayOf(date),
  ]);
const lookSent = (body: Body) => lookOf(body, body.visitDate || new Date().toISOString());

/** The entry that an earlier attempt has made, although its answer never came. */
async function findSent(customerId: string, look: string): Promise<NetTimeline | undefined> {
  const entries = await listNetTimelines(customerId, { limit: MOST_VISITS });
  return entries.find((entry) => !heard.has(entry.id) && lookOf(entry, entry.createdAt) === look);
}

async function sendVisit(customerId: string, body: Body, mayBeDone: boolean): Promise<string | undefined> {
  const entry =
    (mayBeDone ? await findSent(customerId, lookSent(body)) : undefined) ?? (await addNetTimeline(body));
  if (entry) heard.add(entry.id);
  return entry?.id;
}

/** Visits whose answer was lost: when one is saved once more, it may be there already. */
const unheard = new Set<string>();

export async function addVisitOnBackend(customerId: string, visit: VisitFields): Promise<string> {
  const present = presentId(customerId);
  if (isPendingId(present)) {
    const id = makeId('local_visit', 9);
    const data = { ...givenFields(visit), visitDate: visit.visitDate || new Date().toISOString() };
    if (await pendingCustomers.addStep(present, { kind: VISIT_STEP, key: id, data })) {
      invalidateVisitsCache();
      return id;
    }
    if (presentId(customerId) === present) throw new Error('未找到该客户数据');
    return addVisitOnBackend(customerId, visit);
  }
  const body = newTimelineBody(present, visit);
  const text = JSON.stringify(body);
  try {
    return (await sendVisit(present, body, unheard.has(text))) ?? '';
  } catch (error) {
    if (isNetworkError(error)) unheard.add(text);
    throw error;
  } finally {
    invalidateVisitsCache();
  }
}

/**
 * What the queue remembers of a visit that was changed or deleted after it may have been sent: how it looked then, so
 * that the entry is found and not made a second time.
 */
interface SentBefore {
  lookBefore?: string;
  isDeleted?: boolean;
}

registerStepRunner(VISIT_STEP, async (customerId, data, { key, mayBeDone }) => {
  // It is done, but the queue could not be written then.
  if (!queuedId(presentId(key))) return;
  const { lookBefore, isDeleted, ...visit } = data as VisitFields & SentBefore;
  const before = lookBefore ? await findSent(customerId, lookBefore) : undefined;
  if (before && isDeleted) await deleteNetTimeline(before.id);
  else if (before) await updateNetTimeline(before.id, changedTimelineBody(visit));
  if (!isDeleted) {
    const id = before?.id ?? (await sendVisit(customerId, newTimelineBody(customerId, visit), mayBeDone));
    if (id) rememberId(key, id);
  }
  invalidateVisitsCache();
});

/**
 * Changes a visit that waits with its customer, or deletes it for null, in that customer's turn: it may be on its way.
 * False when it does not wait any more.
 */
async function changeQueued(visitId: string, changes: VisitFields | null): Promise<boolean> {
  const step = { kind: VISIT_STEP, key: visitId };
  for (;;) {
    const owner = await pendingCustomers.ownerOf(step);
    if (!owner) return false;
    const change = (data: PendingStep['data']) => {
      const next = changes && { ...data, ...givenFields(changes) };
      if (isPendingId(owner)) return next;
      const { lookBefore = lookSent(newTimelineBody(owner, data)) } = data;
      return { ...(next ?? data), lookBefore, isDeleted: !next };
    };
    const isDone = await inRecordTurn(owner, async () => {
      if (!queuedId(presentId(visitId)) || (await pendingCustomers.ownerOf(step)) !== owner) return false;
      return pendingCustomers.changeStep(step, change);
    });
    if (isDone) {
      invalidateVisitsCache();
      return true;
    }
    if (!queuedId(presentId(visitId))) return false;
  }
}

export async function updateVisitOnBackend(visitId: string, changes: VisitFields): Promise<boolean> {
  if (!visitId) return false;
  if (queuedId(presentId(visitId))) {
    if (await changeQueued(visitId, changes)) return true;
    if (queuedId(presentId(visitId))) return false;
  }
  await updateNetTimeline(presentId(visitId), changedTimelineBody(changes));
  invalidateVisitsCache();
  return true;
}

export async function deleteVisitOnBackend(visitId: string): Promise<void> {
  if (queuedId(presentId(visitId))) {
    if (await changeQueued(visitId, null)) return;
    if (queuedId(presentId(visitId))) return;
  }
  await deleteNetTimeline(presentId(visitId));
  invalidateVisitsCache();
}

/** Hands all visits of one customer to another; fails when one could not be moved. */
export async function moveVisitsOnBackend(fromId: string, toId: string): Promise<void> {
  const from = presentId(fromId);
  for (const visit of await queuedVisits((id) => id === from)) {
    await addVisitOnBackend(toId, visit);
    await changeQueued(visit.id, null);
  }
  if (isPendingId(from)) return;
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
    invalidateVisitsCache();
  }
}
