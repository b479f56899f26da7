import { addDaysLocal } from '@/core/lib/dateKeys';
import { firstTruthy } from '@/records/base/fields';
import { stampOf, timeOf } from '@/records/base/times';
import type { Visit } from '@/records/base/types';

/**
 * Returns the time of a visit. The latest one is its customer's `last_visit_at`. If only the day is known, the
 * time is noon UTC, which is the same day where the app is used.
 */
export function visitTime(visit: Partial<Visit>): string | null {
  const date = visit.visitDate || visit.visit_date;
  if (date) return /T|:/.test(date) ? date : `${date}T12:00:00.000Z`;
  return visit.createdAt || visit.created_at || null;
}

/** Returns the day of a visit, or its exact time if known. */
export const visitDateOf = (visit: Visit): string =>
  String(visit.visitDate || visit.visit_date || visit.createdAt || visit.created_at || '');

/**
 * Returns the time by which visits are sorted; 0 without a date. A typed visit has only a day, and within it is
 * sorted by when it was written down. One made from a photo or by the customer's form has an exact time.
 */
export function visitMoment(visit: Visit): number {
  const date = visitDateOf(visit);
  const start = timeOf(date);
  if (!start || date.includes(':')) return start || 0;
  const end = addDaysLocal(new Date(start), 1).getTime() - 1;
  const written = stampOf(firstTruthy(visit, 'createdAt', 'created_at')) || start;
  return Math.min(Math.max(start, written), end);
}

/** Returns a number to compare times by. Unreadable times come before all others. */
const order = (time: unknown): number => (typeof time === 'string' && timeOf(time)) || -Infinity;

export function laterTime(one: string | null | undefined, other: string | null | undefined): string | null {
  const later = order(other) > order(one) ? other : one;
  return order(later) === -Infinity ? null : (later ?? null);
}

export const latestVisitTime = (visits: readonly Partial<Visit>[]): string | null =>
  visits.reduce<string | null>((latest, visit) => laterTime(latest, visitTime(visit)), null);
