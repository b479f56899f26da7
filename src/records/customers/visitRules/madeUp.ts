import { readStoredList } from '@/records/base/fields';
import { formatOperatorForDisplay } from '@/records/base/operatorNames';
import { dayOf } from '@/records/base/times';
import type { Visit, VisitFields } from '@/records/base/types';

import { visitDateOf } from './visitTime';
import { BOUND_PHOTO_NOTE, visitKind } from './visitView';

/**
 * When a photo is bound to a customer, the app adds a visit, so that the day counts as visited. It should count
 * only once: no visit is added if the photographer already has one that day, and the added one is replaced by a
 * visit that is recorded later.
 */

/** The author of a visit. The backend identifies people by account, the phone by name. */
interface Visitor {
  id?: string;
  name?: string;
}

function isOf(visit: Visit, { id, name }: Visitor): boolean {
  if (visit.created_by_id && id) return String(visit.created_by_id) === id;
  // Offline, the phone has only one user, who may have no name.
  const visitor = formatOperatorForDisplay(visit.created_by);
  return !visitor || !name || visitor === name;
}

/** Returns the visits that a person made on this day. A colleague's visit on the same day is separate. */
export const visitsOfDay = (visits: readonly Visit[], date: string, visitor: Visitor): Visit[] =>
  visits.filter(
    (visit) => visitKind(visit) !== null && isOf(visit, visitor) && dayOf(visitDateOf(visit)) === dayOf(date),
  );

/**
 * Tells whether the app has added this visit for a photo. Once somebody has edited it, it counts as the user's
 * own.
 */
export function isMadeUp(visit: Visit): boolean {
  const { content, images, status, nextVisitDate, _refused } = visit;
  const isAsMade = content === BOUND_PHOTO_NOTE && visitKind(visit) === 'onsite';
  return isAsMade && !(status || nextVisitDate || readStoredList(images)?.length) && _refused === undefined;
}

/** Returns for each new visit the id of the app's own visit that it replaces, or undefined if there is none. */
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
