import { timeOf } from '@/records/base/times';
import type { Visit } from '@/records/base/types';

/**
 * A customer's `last_visit_at` is the time of the latest visit. A visit that has only a day counts as noon UTC, which
 * is the same day on the phones that use the app.
 */
export function visitTime(visit: Partial<Visit>): string | null {
  const date = visit.visitDate || visit.visit_date;
  if (date) return date.includes('T') ? date : `${date}T12:00:00.000Z`;
  return visit.createdAt || visit.created_at || null;
}

/** Times that cannot be read are earlier than any other. */
const order = (time: unknown): number => (typeof time === 'string' && timeOf(time)) || -Infinity;

export function laterTime(one: string | null | undefined, other: string | null | undefined): string | null {
  const later = order(other) > order(one) ? other : one;
  return order(later) === -Infinity ? null : (later ?? null);
}

export const latestVisitTime = (visits: readonly Partial<Visit>[]): string | null =>
  visits.reduce<string | null>((latest, visit) => laterTime(latest, visitTime(visit)), null);
