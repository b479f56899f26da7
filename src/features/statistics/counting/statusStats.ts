import { type DayWindow, isInWindow } from '@/core/lib/dayWindows';
import { type Fields, firstText } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { VisitView } from '@/records/customers';
import { SIGNED_WORDS } from '@/records/vocabulary/vocabularies';

/** Status values that each figure counts. The first is the one that the app stores. */
export const COUNTED_STATUSES = {
  pending: ['待跟进', 'pending'],
  signed: ['我方已签约', 'signed'],
  competitor: ['竞品已签约', 'competitor'],
  interested: ['有意向', 'interested', 'following'],
  notInterested: ['无意向', 'notInterested', 'noIntent'],
  expired: ['到期未续约', 'expired'],
} as const;

export type StatusKey = keyof typeof COUNTED_STATUSES;
export type StatusStats = Record<StatusKey, number>;

export const STATUS_KEYS = Object.keys(COUNTED_STATUSES) as StatusKey[];

export const NO_STATUS_STATS: StatusStats = {
  pending: 0,
  signed: 0,
  competitor: 0,
  interested: 0,
  notInterested: 0,
  expired: 0,
};

const keyOfStatus = new Map<string, StatusKey>(
  STATUS_KEYS.flatMap((key) => COUNTED_STATUSES[key].map((status) => [status, key] as const)),
);

export const statusOf = (record: Fields): string => firstText(record, 'status', 'customer_status');
export const isSigned = (record: Fields): boolean => keyOfStatus.get(statusOf(record)) === 'signed';

/**
 * Returns whether a contract is dated on these days; null means any day. Older status words for "signed" count
 * here, but in no status figure.
 */
export function hasContract(record: Fields, days: DayWindow | null): boolean {
  const date = SIGNED_WORDS.includes(statusOf(record)) && firstText(record, 'contract_date', 'contractDate');
  return !!date && (!days || isInWindow(dayOf(date), days));
}

export const statusTotal = (stats: StatusStats): number =>
  STATUS_KEYS.reduce((sum, key) => sum + stats[key], 0);

/**
 * Counts customers and leads by status. With `days`, only those followed up on these days count, and
 * `signedThisPeriod` is the number of contracts dated on them.
 */
export function countStatuses(
  records: readonly Fields[],
  visits: readonly VisitView[],
  days: DayWindow | null,
) {
  const followedUp = new Set(
    days && visits.filter(({ day }) => isInWindow(day, days)).map(({ customerId }) => customerId),
  );
  const statusStats = { ...NO_STATUS_STATS };
  let signedThisPeriod = 0;
  for (const record of records) {
    const status = statusOf(record) || '待跟进';
    const key = keyOfStatus.get(status);
    if (key && (!days || followedUp.has(String(record.id)))) statusStats[key]++;
    if (hasContract(record, days)) signedThisPeriod++;
  }
  return { statusStats, signedThisPeriod };
}

/** Returns the latest entry of each customer. */
export function latestEntries(entries: readonly VisitView[]): VisitView[] {
  const latest = new Map<string, VisitView>();
  for (const entry of entries) {
    if (entry.day > (latest.get(entry.customerId)?.day ?? '')) latest.set(entry.customerId, entry);
  }
  return [...latest.values()];
}

/** Counts the customers created on these days. */
export const countAdded = (customers: readonly Fields[], days: DayWindow): number =>
  customers.filter((customer) => isInWindow(dayOf(firstText(customer, 'created_at', 'createdAt')), days))
    .length;
