import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { answeredRecords } from '@/records/base/answers/answeredRecords';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import type { NetTimeline } from '@/records/base/types';

/** Visits as the backend has last answered them: without signal, screens show these. */
export const answeredVisits = answeredRecords<NetTimeline>();

/** Customers whose visits were answered whole: of them also none is known. */
let told = new Set<string>();
registerMemoryCache(() => (told = new Set()));

const EVERYBODY = '';

/** To be called before a request: its answer holds all visits of these customers. */
export function expectVisitsOf(customerIds: readonly string[]): (entries: readonly NetTimeline[]) => void {
  const remember = answeredVisits.expect();
  const mine = told;
  return (entries) => {
    const asked = new Set(customerIds);
    remember(entries, { areAll: ({ customerId }) => asked.has(customerId) });
    for (const id of customerIds) mine.add(id);
  };
}

/** The same before several requests that together hold those of everybody. */
export function expectVisitsOfAll(): () => void {
  const mine = told;
  return () => void mine.add(EVERYBODY);
}

/** Tells of which customers they were by now. */
export function visitsAnsweredOf(): (customerId: string) => boolean {
  const now = new Set(told);
  return (customerId) => now.has(customerId);
}

/** Null when nothing is known. */
export function answeredVisitsOf(customerId: string): NetTimeline[] | null {
  const entries = answeredVisits.all()?.filter((entry) => entry.customerId === customerId) ?? [];
  return entries.length > 0 || told.has(customerId) ? entries : null;
}

/** Null until those of everybody were answered. */
export const allAnsweredVisits = (): NetTimeline[] | null =>
  told.has(EVERYBODY) ? (answeredVisits.all() ?? []) : null;

/** They went with their customers. */
export function noteVisitsGoneWith(customerIds: readonly string[]): void {
  const gone = new Set<unknown>(customerIds);
  const visits = answeredVisits.all() ?? [];
  answeredVisits.noteGone(visits.filter(({ customerId }) => gone.has(customerId)).map(({ id }) => id));
  invalidateVisitsCache();
}
