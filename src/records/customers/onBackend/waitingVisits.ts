import { grouped } from '@/core/lib/groups';
import { presentAccount } from '@/core/session/account';
import { withoutSealed } from '@/records/base/sealedText';
import type { NetTimeline, Visit, VisitFields } from '@/records/base/types';
import { isOfRecord, isRefusedChange, type Part, presentId, type Save, standsForSave } from '@/records/queue';

import { newTimelineBody, normNetTimeline } from './customerMapping';
import { MADE_UP_PART, type OfVisit, VISIT_PART, VISIT_PICTURES_PART } from './visitParts';

/** Visits as their user has saved them: with all that still waits for the backend. */

/** To the second: no two visits of a user are alike in it. */
export const dateSent = ({ data, sent = data }: Part): string => (sent as VisitFields).visitDate ?? '';

/** Tells of entries of the backend whether one is a visit that was sent with such a date, and whose answer was lost. */
export const copyTest =
  (dates: ReadonlySet<string>, account: string) =>
  ({ id, createdBy, createdAt }: NetTimeline): boolean =>
    dates.has(createdAt?.slice(0, 19) ?? '') && String(createdBy) === String(account) && !standsForSave(id);

/** A new visit as the backend would answer it. */
function visitFrom({ key, data }: Part, { id, account }: Save): Visit {
  const customerId = presentId(id);
  const { customer_id: _, ...body } = newTimelineBody(customerId, data);
  const createdAt = data.visitDate as string;
  return normNetTimeline({ ...body, createdBy: account, id: key, customerId, createdAt });
}

/** In both spellings. */
function withChange(visit: Visit, { data }: Pick<Part, 'data'>): Visit {
  const { visit: _, visitDate, visitType, nextVisitDate, ...rest } = data as VisitFields & OfVisit;
  return {
    ...visit,
    ...rest,
    ...(visitDate && { visitDate, visit_date: visitDate }),
    ...(visitType && { visitType, visit_type: visitType }),
    ...(nextVisitDate !== undefined && { nextVisitDate, next_visit_date: nextVisitDate }),
    _pendingSync: true,
  };
}

/**
 * What the backend has answered, with the saves laid over it: the new visits first, the newest of them before the others.
 * Of one customer, or of all.
 */
export async function withWaiting(
  entries: readonly NetTimeline[],
  saves: readonly Save[],
  customerId?: string,
): Promise<Visit[]> {
  const account = await presentAccount();
  const parts = saves.flatMap((save) =>
    save.parts.map((part) => ({ ...part, data: withoutSealed(part.data), save })),
  );
  const made = parts.filter(({ kind }) => kind === VISIT_PART);

  const isShown = ({ kind, data: { visit }, save }: (typeof parts)[number]) =>
    save.refused === undefined ||
    // Pictures that the form does not show would be gone with its next save.
    kind === VISIT_PICTURES_PART ||
    // A new visit that was refused stands there as its user has changed it since.
    save.parts.some(({ key }) => key === visit);
  const changes = grouped(
    parts.filter((part) => part.data.visit !== undefined && isShown(part)),
    ({ data }) => presentId(String(data.visit)),
  );
  const asSaved = (visit: Visit) => (changes.get(presentId(visit.id)) ?? []).reduce(withChange, visit);

  const added = made
    .filter(({ isUndone, save }) => !isUndone && (!customerId || isOfRecord(customerId)(save)))
    .map(({ save, ...part }) => {
      const visit = asSaved(visitFrom(part, save));
      // A visit that was refused with its new customer counts as long as he stands in the list.
      return isRefusedChange(save) ? { ...visit, _refused: save.refused } : { ...visit, _pendingSync: true };
    });

  const ids = new Set(made.map(({ key }) => presentId(key)));
  const isCopy = copyTest(new Set(made.map(dateSent)), account);
  const answered = entries
    .filter((entry) => !ids.has(entry.id) && !isCopy(entry))
    .map((entry) => asSaved(normNetTimeline(entry)));

  // A visit that a photo has made up gives way to the noted one, and comes back when that is refused.
  const refused = new Set<unknown>(made.filter(({ save }) => isRefusedChange(save)).map(({ key }) => key));
  const replaced = new Set(
    parts
      .filter(({ kind, after }) => kind === MADE_UP_PART && !refused.has(after))
      .map(({ data }) => presentId(String(data.madeUp))),
  );
  return [...added.reverse(), ...answered].filter(({ id }) => !replaced.has(presentId(id)));
}
