import type { Visit } from '@/records/base/types';

import { visitDateOf, visitMoment } from './visitTime';
import { kindOfType, type VisitKind, visitKind, writtenNote } from './visitView';

/** Figures of one customer's visits. */
export interface VisitFigures extends Record<VisitKind, number> {
  /** The latest entry of the history, whether it is a visit or not; null while none carries a date. */
  newest: Visit | null;
  /** The latest entry that is a visit. */
  visited: Visit | null;
  /** The latest visit with a note written by a user. */
  noted: Visit | null;
}

/** Compares dates of the same length as text, which is much faster than parsing them. */
function isNewer(visit: Visit, date: string, newest: Visit | null): boolean {
  if (!newest) return true;
  const newestDate = visitDateOf(newest);
  return date.length === newestDate.length ? date > newestDate : visitMoment(visit) > visitMoment(newest);
}

export const NO_VISITS: VisitFigures = { onsite: 0, phone: 0, newest: null, visited: null, noted: null };

/** Returns the figures by customer id. */
export function countVisits(
  visits: readonly Visit[],
  found = new Map<string, VisitFigures>(),
): Map<string, VisitFigures> {
  for (const visit of visits) {
    const customerId = visit.customer_id || visit.customerId;
    if (!customerId) continue;
    let figures = found.get(customerId);
    if (!figures) found.set(customerId, (figures = { ...NO_VISITS }));
    const kind = visitKind(visit);
    if (kind) figures[kind]++;
    const date = visitDateOf(visit);
    if (!date) continue;
    if (isNewer(visit, date, figures.newest)) figures.newest = visit;
    if (!kind) continue;
    if (isNewer(visit, date, figures.visited)) figures.visited = visit;
    if (isNewer(visit, date, figures.noted) && writtenNote(visit)) figures.noted = visit;
  }
  return found;
}

/**
 * Tells whether a customer counts as having had this kind of visit. Without any visits, the type entered with
 * the customer decides.
 */
export const hasVisitOf = (
  kind: VisitKind,
  { onsite, phone }: Readonly<Record<VisitKind, number>>,
  enteredType: string | null | undefined,
): boolean =>
  onsite + phone > 0 ? { onsite, phone }[kind] > 0 : !!enteredType && kindOfType(enteredType) === kind;
