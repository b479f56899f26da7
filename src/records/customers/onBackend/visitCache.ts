import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { recordCache } from '@/records/base/answers/recordCache';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import type { NetTimeline } from '@/records/base/types';

/** Visits as the backend last sent them. Without signal, screens show these. */
export const visitCache = recordCache<NetTimeline>();

/** Ids of customers whose visits the backend has sent in full, even if there are none. */
let complete = new Set<string>();
registerMemoryCache(() => (complete = new Set()));

const EVERYBODY = '';

/**
 * Call this before a request for all visits of these customers, and pass the answer to the function it returns.
 */
export function expectVisitsOf(customerIds: readonly string[]): (entries: readonly NetTimeline[]) => void {
  const remember = visitCache.expect();
  const mine = complete;
  return (entries) => {
    const asked = new Set(customerIds);
    remember(entries, { areAll: ({ customerId }) => asked.has(customerId) });
    for (const id of customerIds) mine.add(id);
  };
}

/**
 * Call this before several requests that together load everybody's visits, and the function it returns after
 * them.
 */
export function expectVisitsOfAll(): () => void {
  const mine = complete;
  return () => void mine.add(EVERYBODY);
}

/** Returns a function that tells whether all of a customer's visits were known at the time of this call. */
export function completeVisitsTest(): (customerId: string) => boolean {
  const now = new Set(complete);
  return (customerId) => now.has(customerId);
}

/** Returns one customer's visits, or null if nothing is known of them. */
export function cachedVisitsOf(customerId: string): NetTimeline[] | null {
  const entries = visitCache.all()?.filter((entry) => entry.customerId === customerId) ?? [];
  return entries.length > 0 || complete.has(customerId) ? entries : null;
}

/** Returns all visits, or null until the backend has sent everybody's. */
export const allCachedVisits = (): NetTimeline[] | null =>
  complete.has(EVERYBODY) ? (visitCache.all() ?? []) : null;

/** Forgets the visits of deleted customers. */
export function noteVisitsGoneWith(customerIds: readonly string[]): void {
  const gone = new Set<unknown>(customerIds);
  const visits = visitCache.all() ?? [];
  visitCache.noteGone(visits.filter(({ customerId }) => gone.has(customerId)).map(({ id }) => id));
  invalidateVisitsCache();
}
