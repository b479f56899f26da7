import { grouped } from '@/core/lib/groups';
import { currentAccount } from '@/core/session/account';
import { withoutSealed } from '@/records/base/sealedText';
import type { NetTimeline, Visit, VisitFields } from '@/records/base/types';
import {
  isOfRecord,
  isRefusedChange,
  type Part,
  presentId,
  type Save,
  wasCreatedHere,
} from '@/records/queue';

import { newTimelineBody, normNetTimeline } from './customerMapping';
import { MADE_UP_PART, type OfVisit, VISIT_PART, VISIT_PICTURES_PART } from './visitParts';

/** Visits as the user has saved them, including changes that haven't been sent yet. */

/** Returns the time that a visit was sent with. To the second, no two visits of a user have the same. */
export const dateSent = ({ data, sent = data }: Part): string => (sent as VisitFields).visitDate ?? '';

/**
 * Returns a function that tells whether an entry on the backend is a visit that was sent with one of these
 * times, and whose answer was lost.
 */
export const copyTest =
  (dates: ReadonlySet<string>, account: string) =>
  ({ id, createdBy, createdAt }: NetTimeline): boolean =>
    dates.has(createdAt?.slice(0, 19) ?? '') && String(createdBy) === String(account) && !wasCreatedHere(id);

/** Returns a new visit in the format that the backend would send it in. */
function visitFrom({ key, data }: Part, { id, account }: Save): Visit {
  const customerId = presentId(id);
  const { customer_id: _, ...body } = newTimelineBody(customerId, data);
  const createdAt = data.visitDate as string;
  return normNetTimeline({ ...body, createdBy: account, id: key, customerId, createdAt });
}

/** Applies a change to a visit, under both names of each field. */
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
 * Applies unsent saves to the backend's visits, either of one customer or of all. New visits come first, the
 * latest at the top.
 */
export async function withWaiting(
  entries: readonly NetTimeline[],
  saves: readonly Save[],
  customerId?: string,
): Promise<Visit[]> {
  const account = await currentAccount();
  const parts = saves.flatMap((save) =>
    save.parts.map((part) => ({ ...part, data: withoutSealed(part.data), save })),
  );
  const newVisits = parts.filter(({ kind }) => kind === VISIT_PART);

  const isShown = ({ kind, data: { visit }, save }: (typeof parts)[number]) =>
    save.refused === undefined ||
    // If the form didn't show these pictures, its next save would remove them.
    kind === VISIT_PICTURES_PART ||
    // A new visit that was refused is shown with the user's later changes.
    save.parts.some(({ key }) => key === visit);
  const changes = grouped(
    parts.filter((part) => part.data.visit !== undefined && isShown(part)),
    ({ data }) => presentId(String(data.visit)),
  );
  const asSaved = (visit: Visit) => (changes.get(presentId(visit.id)) ?? []).reduce(withChange, visit);

  const added = newVisits
    .filter(({ isUndone, save }) => !isUndone && (!customerId || isOfRecord(customerId)(save)))
    .map(({ save, ...part }) => {
      const visit = asSaved(visitFrom(part, save));
      // A visit that was refused along with its new customer counts as long as the customer is in the list.
      return isRefusedChange(save) ? { ...visit, _refused: save.refused } : { ...visit, _pendingSync: true };
    });

  const ids = new Set(newVisits.map(({ key }) => presentId(key)));
  const isCopy = copyTest(new Set(newVisits.map(dateSent)), account);
  const answered = entries
    .filter((entry) => !ids.has(entry.id) && !isCopy(entry))
    .map((entry) => asSaved(normNetTimeline(entry)));

  // A visit that the app has added for a photo is hidden by the user's own visit, and shown again if that is
  // refused.
  const refused = new Set<unknown>(
    newVisits.filter(({ save }) => isRefusedChange(save)).map(({ key }) => key),
  );
  const replaced = new Set(
    parts
      .filter(({ kind, after }) => kind === MADE_UP_PART && !refused.has(after))
      .map(({ data }) => presentId(String(data.madeUp))),
  );
  return [...added.reverse(), ...answered].filter(({ id }) => !replaced.has(presentId(id)));
}
