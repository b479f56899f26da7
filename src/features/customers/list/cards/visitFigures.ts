import { breather } from '@/core/lib/async';
import type { Customer, Visit } from '@/records/base/types';
import { countVisits, type VisitFigures, visitDateOf, writtenNote } from '@/records/customers';

/** Adds the number of visits and the latest one to the records, which must be the caller's own copies. */
export function addFigures(
  customers: readonly Customer[],
  visits: readonly Visit[],
): ReadonlyMap<string, VisitFigures> {
  const figures = countVisits(visits);
  writeFigures(customers, figures);
  return figures;
}

const VISITS_A_STEP = 1000;

/**
 * Works like `addFigures`, but in steps, so that the list can be scrolled while the visits of years are
 * counted.
 */
export async function addFiguresInSteps(
  customers: readonly Customer[],
  visits: readonly Visit[],
): Promise<void> {
  const breathe = breather();
  const figures = new Map<string, VisitFigures>();
  for (let at = 0; at < visits.length; at += VISITS_A_STEP) {
    countVisits(visits.slice(at, at + VISITS_A_STEP), figures);
    await breathe();
  }
  writeFigures(customers, figures);
  await breathe();
}

function writeFigures(customers: readonly Customer[], figures: ReadonlyMap<string, VisitFigures>): void {
  for (const customer of customers) {
    const own = figures.get(customer.id);
    customer.onsite_visit_count = own?.onsite ?? 0;
    customer.phone_visit_count = own?.phone ?? 0;
    if (own) customer.last_visit_at = own.newest && visitDateOf(own.newest);
    customer.last_visit_content = own?.noted ? writtenNote(own.noted) : '';
  }
}
