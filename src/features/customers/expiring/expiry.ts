import { dateKeyToLocal, DAY_MS, todayKey } from '@/core/lib/dateKeys';
import { getAppMode } from '@/core/session/connectionMode';
import { timeOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import { readAllCustomers, readCustomerList } from '@/records/customers';

/** Expiring contracts. Days are counted from today and negative for past dates. */

export type ExpiringEntry = Customer & {
  daysUntilRenewal?: number;
  daysUntilContract?: number;
  expiringType: 'both' | 'renewal' | 'contract';
};

export type ExpiryKind = 'all' | 'renewal' | 'contract';
const PERIOD_DAYS = { '30days': 30, '60days': 60, '90days': 90, all: 9999 };
export type Period = keyof typeof PERIOD_DAYS;

export interface WarningDays {
  renewalDays: number;
  contractDays: number;
}

interface Expiring {
  entries: ExpiringEntry[];
  /** False while the entries come from the cache because the backend hasn't answered. */
  isWhole: boolean;
}

/** Throws when the customers can't be read and none are cached. */
export async function loadExpiring(): Promise<Expiring> {
  const { customers, isWhole } =
    (await getAppMode()) === 'offline'
      ? { customers: await readAllCustomers(), isWhole: true }
      : // `counts`: a partial list, such as drafts alone, would give wrong figures or claim that nothing expires.
        await readCustomerList({}, { counts: true, waits: false });
  return { entries: expiringEntries(customers), isWhole };
}

/** Days assumed for a missing date when filtering by period. */
const MISSING_DAYS = 999;

/** Levels of urgency, the most severe first. */
const LEVELS = [
  { level: 'expired', upTo: -1, tag: '已过期' },
  { level: 'urgent', upTo: 3, tag: '紧急' },
  { level: 'warn', upTo: 7, tag: '警告' },
  { level: 'notice', upTo: 30, tag: '提醒' },
  { level: 'normal', upTo: Infinity, tag: null },
  { level: 'none', upTo: Number.NaN, tag: null },
] as const;
type Level = (typeof LEVELS)[number]['level'];

export const getStatusLevel = (days: number | undefined): Level =>
  LEVELS.find(({ upTo }) => days !== undefined && days <= upTo)?.level ?? 'none';

export const pickWorseLevel = (one: number | undefined, other: number | undefined): Level =>
  LEVELS.find(({ level }) => level === getStatusLevel(one) || level === getStatusLevel(other))!.level;

/** Returns the label of a level; null if the level needs no attention. */
export const tagOf = (wanted: Level): string | null => LEVELS.find(({ level }) => level === wanted)!.tag;

export function getStatusText(days: number | undefined): string {
  if (days === undefined) return '未设置';
  if (days < 0) return `已过期 ${-days} 天`;
  return days === 0 ? '今天到期' : `${days} 天后到期`;
}

export const nearerDays = ({
  daysUntilRenewal = Infinity,
  daysUntilContract = Infinity,
}: ExpiringEntry): number => Math.min(daysUntilRenewal, daysUntilContract);

/** Returns the customers with a valid date, sorted by renewal date, or by contract end if there is none. */
export function expiringEntries(customers: readonly Customer[]): ExpiringEntry[] {
  const today = dateKeyToLocal(todayKey())!.getTime();
  const daysUntil = (date: unknown) => {
    const days = date ? Math.ceil((timeOf(date) - today) / DAY_MS) : Number.NaN;
    return Number.isNaN(days) ? undefined : days;
  };
  const order = (entry: ExpiringEntry) => entry.daysUntilRenewal ?? entry.daysUntilContract ?? MISSING_DAYS;
  return customers
    .flatMap((customer): ExpiringEntry[] => {
      const daysUntilRenewal = daysUntil(customer.renewal_date);
      const daysUntilContract = daysUntil(customer.contract_expiry_date);
      if (daysUntilRenewal === undefined && daysUntilContract === undefined) return [];
      const expiringType =
        daysUntilRenewal === undefined ? 'contract' : daysUntilContract === undefined ? 'renewal' : 'both';
      return [{ ...customer, daysUntilRenewal, daysUntilContract, expiringType }];
    })
    .sort((one, other) => order(one) - order(other));
}

/** Returns the entries of one kind within a period. Every period includes past dates. */
export const filterEntries = (
  entries: readonly ExpiringEntry[],
  kind: ExpiryKind,
  period: Period,
): ExpiringEntry[] =>
  entries.filter(
    ({ expiringType, daysUntilRenewal = MISSING_DAYS, daysUntilContract = MISSING_DAYS }) =>
      (kind === 'all' || expiringType === kind || expiringType === 'both') &&
      Math.min(daysUntilRenewal, daysUntilContract) <= PERIOD_DAYS[period],
  );

export function countWarnings(entries: readonly ExpiringEntry[], { renewalDays, contractDays }: WarningDays) {
  const count = (test: (entry: ExpiringEntry) => boolean) => entries.filter(test).length;
  return {
    renewal: count(({ daysUntilRenewal = Infinity }) => daysUntilRenewal <= renewalDays),
    contract: count(({ daysUntilContract = Infinity }) => daysUntilContract <= contractDays),
    urgent: count((entry) => getStatusLevel(nearerDays(entry)) === 'urgent'),
    expired: count((entry) => nearerDays(entry) < 0),
  };
}
