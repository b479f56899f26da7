import { presentAccount } from '@/core/session/account';
import { withoutSealed } from '@/records/base/sealedText';
import type { NetTimeline, Visit, VisitFields } from '@/records/base/types';
import { isRefusedChange, type Part, presentId, type Save, standsForSave } from '@/records/queue';

import { newTimelineBody, normNetTimeline } from '../customerMapping';
import { pendingCustomers } from '../pendingQueue';
import { MADE_UP_PART, type OfVisit, VISIT_PART, VISIT_PICTURES_PART } from './parts';

/** What waits for the backend of visits, laid over what it answers: to the user it is saved. */

/** To the second: no two visits of a user are alike in it. */
export const dateSent = ({ data, sent = data }: Part): string => (sent as VisitFields).visitDate ?? '';

/** Tells of entries of the backend whether one is a visit that was sent with such a date, and whose answer was lost. */
export const copyTest =
  (dates: ReadonlySet<string>, account: string) =>
  ({ id, createdBy, createdAt }: NetTimeline): boolean =>
    dates.has(createdAt?.slice(0, 19) ?? '') && String(createdBy) === String(account) && !standsForSave(id);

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

export async function readWaiting(isStrict: boolean, given?: readonly Save[]): Promise<Waiting> {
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

export const joined = (
  { visits, asSaved, isReplaced, isMade }: Waiting,
  entries: readonly NetTimeline[],
): Visit[] =>
  [
    ...visits,
    ...entries.filter((entry) => !isMade(entry)).map((entry) => asSaved(normNetTimeline(entry))),
  ].filter((visit) => !isReplaced(visit));
