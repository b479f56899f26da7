import { breather } from '@/core/lib/async';
import type { Customer, Visit } from '@/records/base/types';
import { visitDateOf, visitMoment } from '@/records/customers';

/** What the list tells of a customer's visits. */
export interface VisitFigures {
  onsite: number;
  phone: number;
  /** Null while none of the customer's visits carries a date. */
  newest: Visit | null;
}

const PHONE_TYPES: readonly unknown[] = ['电话拜访', 'phone'];

/** Dates written alike are compared as texts, which is much quicker than reading them. */
function isNewer(visit: Visit, newest: Visit | null): boolean {
  const date = visitDateOf(visit);
  if (!date || !newest) return date !== '';
  const held = visitDateOf(newest);
  return date.length === held.length ? date > held : visitMoment(visit) > visitMoment(newest);
}

/** By customer id. Every visit that is no call counts as one on site. */
export function countVisits(
  visits: readonly Visit[],
  found = new Map<string, VisitFigures>(),
): Map<string, VisitFigures> {
  for (const visit of visits) {
    const customerId = visit.customer_id || visit.customerId;
    if (!customerId) continue;
    let figures = found.get(customerId);
    if (!figures) found.set(customerId, (figures = { onsite: 0, phone: 0, newest: null }));
    figures[PHONE_TYPES.includes(visit.visitType || visit.visit_type) ? 'phone' : 'onsite']++;
    if (isNewer(visit, figures.newest)) figures.newest = visit;
  }
  return found;
}

/** Writes into the records, which must be the caller's own copies. */
export function addFigures(customers: readonly Customer[], visits: readonly Visit[]): void {
  writeFigures(customers, countVisits(visits));
}

const VISITS_A_STEP = 1000;

/** The same for the visits of years, while a finger may be on the list. */
export async function addFiguresGently(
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
    customer.last_visit_content = own?.newest?.content || '';
  }
}
