import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { answeredRecords } from '@/records/base/answers/answeredRecords';
import type { NetTimeline } from '@/records/base/types';

import { invalidateVisitsCache } from './cache';

/** What the backend has answered of visits, for when it does not. */
export const answeredVisits = answeredRecords<NetTimeline>();

/** Customers whose visits were answered whole: of them also none is known. */
const told = new Set<string>();
registerMemoryCache(() => told.clear());

const EVERYBODY = '';

/** To be called before a request: its answer holds all visits of these customers, which may be all that there are. */
export function expectVisitsOf(
  customerIds: readonly string[],
  { areAll = false } = {},
): (entries: readonly NetTimeline[]) => void {
  const remember = answeredVisits.expect();
  return (entries) => {
    const asked = new Set(customerIds);
    remember(entries, { areAll: ({ customerId }) => asked.has(customerId) });
    for (const id of areAll ? [...customerIds, EVERYBODY] : customerIds) told.add(id);
  };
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
