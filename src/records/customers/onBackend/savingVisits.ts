import { currentAccount } from '@/core/session/account';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import { definedFields } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { NetTimeline, VisitFields } from '@/records/base/types';
import {
  inRecordTurn,
  isPendingId,
  createsRecord,
  type Part,
  presentId,
  recordIdsRead,
  registerPart,
  type Save,
  sendAgain,
  type SendContext,
} from '@/records/queue';

import { isMadeUp } from '../visitRules/madeUp';
import { changedTimelineBody, newTimelineBody, normNetTimeline } from './customerMapping';
import { pendingCustomers } from './pendingQueue';
import { submitCustomerSave } from './saving';
import {
  addNetTimeline,
  deleteNetTimeline,
  listNetTimelines,
  listNetTimelinesBatch,
  MOST_VISITS,
  updateNetTimeline,
} from './timeline';
import {
  isUnsentVisit,
  MADE_UP_PART,
  type OfVisit,
  VISIT_CHANGE_PART,
  VISIT_PART,
  VISIT_PICTURES_PART,
  visitChangeParts,
  type VisitPictures,
  visitParts,
} from './visitParts';
import { copyTest, dateSent } from './waitingVisits';

/** Saves visits in the network edition. */

async function findCopy({ id, part }: SendContext): Promise<NetTimeline | undefined> {
  const day = dayOf(dateSent(part));
  const isCopy = copyTest(new Set([dateSent(part)]), await currentAccount());
  return (await listNetTimelinesBatch([id], { start: day, end: day })).find(isCopy);
}

registerPart(VISIT_PART, {
  async send(context) {
    const { id, part, mayBeDone, check } = context;
    const copy = mayBeDone ? await findCopy(context) : undefined;
    await check();
    if (!copy) return (await addNetTimeline(newTimelineBody(id, part.data)))?.id;
    if (part.sent) await updateNetTimeline(copy.id, changedTimelineBody(part.data));
    return copy.id;
  },
  async undo(context) {
    const { part, check } = context;
    const present = presentId(part.key);
    const there = present === part.key ? (await findCopy(context))?.id : present;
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
    // The user may have edited it on another phone.
    if (entry && isMadeUp(normNetTimeline(entry))) await deleteNetTimeline(entry.id);
    invalidateVisitsCache();
  },
});

export async function addVisitOnBackend(customerId: string, visit: VisitFields): Promise<string> {
  const { visitIds } = await submitCustomerSave({ id: customerId, visits: [visit] });
  invalidateVisitsCache();
  return visitIds[0]!;
}

/** Returns the save with a new visit that hasn't been sent yet. */
async function saveOfVisit(visitId: string): Promise<Save | undefined> {
  await recordIdsRead();
  if (!isUnsentVisit(presentId(visitId))) return undefined;
  const isIt = ({ key, kind, isUndone }: Part) => kind === VISIT_PART && key === visitId && !isUndone;
  return (await pendingCustomers.listStrict(({ parts }) => parts.some(isIt)))[0];
}

/**
 * Returns the pictures that the visit had before the user's changes. The form no longer shows a picture removed
 * by a change that was refused. Without it here, it would count as a colleague's, since the new change replaces
 * the refused one.
 */
async function picturesBefore(visit: string, shown: readonly string[]): Promise<string[]> {
  const refused = await pendingCustomers.listStrict((save) => save.refused !== undefined);
  const pictures = refused
    .flatMap(({ parts }) => parts)
    .filter(({ kind, data }) => kind === VISIT_PICTURES_PART && presentId(String(data.visit)) === visit)
    .map(({ data }) => data as unknown as VisitPictures);
  return [...shown, ...pictures.flatMap(({ before = [] }) => before)];
}

/**
 * Returns the parts to send for a changed visit, along with its customer's other changes; null if there is no
 * such visit. A visit that the backend has refused is sent again at once: then there are no parts left, and
 * `isWaiting` tells whether its answer is still pending.
 */
export async function partsOfChangedVisit(
  visitId: string,
  changes: VisitFields,
  imagesBefore?: readonly string[],
): Promise<{ parts: Part[]; isWaiting: boolean } | null> {
  const waiting = await saveOfVisit(visitId);
  const present = presentId(visitId);
  if (!waiting && isUnsentVisit(present)) return null;
  // A visit that was refused along with its new customer waits until the customer is corrected. The change is
  // sent after both.
  if (waiting?.refused === undefined || createsRecord(waiting)) {
    const before = imagesBefore && (await picturesBefore(present, imagesBefore));
    return { parts: visitChangeParts(present, changes, before), isWaiting: false };
  }
  const isReplaced = ({ kind }: Part) => kind === VISIT_PICTURES_PART && changes.images !== undefined;
  const changed = (save: Save, taken: readonly Part[]): Save => ({
    ...save,
    parts: save.parts.flatMap((part) => {
      if (part.key !== present) return isReplaced(part) ? [] : [part];
      const all = [part, ...taken].map(({ data: { visit: _, ...data } }) => data);
      return visitParts(Object.assign({}, ...all, definedFields(changes), { id: present }));
    }),
  });
  const { isWaiting } = await sendAgain(
    pendingCustomers,
    waiting.key,
    changed,
    (part) => part.data.visit === present && (part.kind === VISIT_CHANGE_PART || isReplaced(part)),
  );
  return { parts: [], isWaiting };
}

/** Returns false if there is no such visit. */
export async function updateVisitOnBackend(visitId: string, changes: VisitFields): Promise<boolean> {
  const own = visitId ? await partsOfChangedVisit(visitId, changes) : null;
  if (!own) return false;
  const customer = await saveOfVisit(visitId);
  // It isn't known whose visit this is. Queued under an id of its own, its changes are still sent in order.
  await submitCustomerSave({ id: customer?.id ?? `visit_${presentId(visitId)}`, parts: own.parts });
  invalidateVisitsCache();
  return true;
}

export async function deleteVisitOnBackend(visitId: string): Promise<void> {
  await recordIdsRead();
  const isWithdrawn = isUnsentVisit(presentId(visitId)) && (await pendingCustomers.undo(visitId));
  const present = presentId(visitId);
  if (!isWithdrawn && !isUnsentVisit(present)) {
    await deleteNetTimeline(present);
    // The backend would refuse an unsent change of the deleted visit, and the user would be asked about it.
    const isOfIt = ({ data: { visit } }: Part) => visit !== undefined && presentId(String(visit)) === present;
    await pendingCustomers.changeParts((part) => (isOfIt(part) ? [] : part)).catch(() => undefined);
  }
  invalidateVisitsCache();
}

const ofVisits = [VISIT_PART, VISIT_CHANGE_PART, VISIT_PICTURES_PART, MADE_UP_PART];

/** Moves all visits of one customer to another, including unsent changes. Fails if one couldn't be moved. */
export const moveVisitsOnBackend = (fromId: string, toId: string): Promise<void> =>
  // Otherwise, a visit that is just being sent would reach the old customer after the others were moved.
  inRecordTurn(fromId, async () => {
    const from = presentId(fromId);
    if (!isPendingId(from)) await moveEntries(from, toId);
    await pendingCustomers.moveWaiting(from, toId, ({ kind }) => ofVisits.includes(kind));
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
