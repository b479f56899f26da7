import { formatOperatorForDisplay } from '@/records/base/operatorNames';
import { readStoredList } from '@/records/base/sitePhotos';
import { dayOf } from '@/records/base/times';
import type { Visit, VisitFields } from '@/records/base/types';

import { visitDateOf } from './visitTime';
import { BOUND_PHOTO_NOTE, visitKind } from './visitView';

/**
 * A photo that is bound to a customer makes up a visit, so that its day counts as visited, and counts once: none is made up
 * where its taker has one, and the made-up one gives way to one that is recorded later.
 */

/** The backend knows people by their accounts, the phone by their names. */
interface Visitor {
  id?: string;
  name?: string;
}

function isOf(visit: Visit, { id, name }: Visitor): boolean {
  if (visit.created_by_id && id) return String(visit.created_by_id) === id;
  // Offline the phone has one user, who need not have a name.
  const visitor = formatOperatorForDisplay(visit.created_by);
  return !visitor || !name || visitor === name;
}

/** A colleague's visit on the same day is another one. */
export const visitsOfDay = (visits: readonly Visit[], date: string, visitor: Visitor): Visit[] =>
  visits.filter(
    (visit) => visitKind(visit) !== null && isOf(visit, visitor) && dayOf(visitDateOf(visit)) === dayOf(date),
  );

/** A made-up visit that somebody has written into counts as noted. */
export function isMadeUp(visit: Visit): boolean {
  const { content, images, status, nextVisitDate, _refused } = visit;
  const isAsMade = content === BOUND_PHOTO_NOTE && visitKind(visit) === 'onsite';
  return isAsMade && !(status || nextVisitDate || readStoredList(images)?.length) && _refused === undefined;
}

/** For each new visit the id of the made-up one that gives way to it; undefined for those that stand beside the others. */
export function madeUpFor(
  stored: readonly Visit[],
  added: readonly VisitFields[],
  account?: string,
): (string | undefined)[] {
  const free = new Set(stored.filter(isMadeUp));
  return added.map((visit) => {
    if (visitKind(visit as Visit) !== 'onsite') return undefined;
    const visitor = { id: account, name: visit.created_by ?? '' };
    const [found] = visitsOfDay([...free], visit.visitDate ?? '', visitor);
    if (found) free.delete(found);
    return found?.id;
  });
}
