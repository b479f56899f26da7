import { dateKeyToLocal, todayKey, todayKeyPlus, toLocalDateKey } from '@/core/lib/dateKeys';
import { type DayWindow, isInWindow, monthWindow, weekWindow } from '@/core/lib/dayWindows';
import { type Fields, firstText, firstTruthy } from '@/records/base/fields';
import { dayOf, timeOf } from '@/records/base/times';
import { SIGNED_WORDS } from '@/records/vocabulary/vocabularies';

import { CUSTOM_TIME, type CustomerFilter } from './filter';

export function getDateRange(_kind: string, startDate: string, endDate: string) {
  return startDate && endDate ? { startDate, endDate } : null;
}

type TimeFilter = Pick<CustomerFilter, 'time' | 'customStartDate' | 'customEndDate'>;

export function visitTimeWindow({ time, customStartDate, customEndDate }: TimeFilter): DayWindow | null {
  switch (time) {
    case '今日':
      return [todayKey(), null];
    case '昨天':
      return [todayKeyPlus(-1), todayKeyPlus(-1)];
    case '本周':
      return [weekWindow(0)[0], null];
    case '本月':
      return [monthWindow(0)[0], null];
    case '上月':
      return monthWindow(-1);
    case CUSTOM_TIME: {
      const range = getDateRange(time, customStartDate, customEndDate);
      return range && [range.startDate, range.endDate];
    }
    default:
      return null;
  }
}

/** Returns the contract date of a signed customer, otherwise the day of the customer's latest activity. */
function activityDay(customer: Fields): string {
  if (SIGNED_WORDS.includes(firstText(customer, 'status', 'customer_status'))) {
    const signedOn = firstText(customer, 'contract_date', 'contractDate').slice(0, 10);
    if (dateKeyToLocal(signedOn)) return signedOn;
  }
  return latestActivityDay(customer);
}

export function latestActivityDay(customer: Fields): string {
  const times = [
    customer.last_visit_at,
    firstTruthy(customer, 'updated_at', 'updatedAt'),
    firstTruthy(customer, 'created_at', 'createdAt'),
  ].map(timeOf);
  return toLocalDateKey(Math.max(...times.filter((time) => !Number.isNaN(time))));
}

/** Returns the day by which the statistics count updated customers. */
const changeDay = (customer: Fields): string =>
  dayOf(firstTruthy(customer, 'updated_at', 'updatedAt', 'created_at', 'createdAt'));

/** Returns the test for a time window. For a figure of the statistics, the day of the last change counts. */
export function inVisitTimeWindow(
  filter: TimeFilter,
  isFromStatistics = false,
): (customer: Fields) => boolean {
  const window = visitTimeWindow(filter);
  const judgedDay = isFromStatistics ? changeDay : activityDay;
  return (customer) => {
    const day = judgedDay(customer);
    return window ? isInWindow(day, window) : day !== '';
  };
}

/** Returns the days on which a contract has to end. Any other text accepts every contract with an end. */
export function expiryWindow(expiry: string): DayWindow {
  if (expiry === '7天内到期') return [todayKey(), todayKeyPlus(7)];
  if (expiry === '30天内到期') return [todayKey(), todayKeyPlus(30)];
  return expiry === '已过期' ? [null, todayKeyPlus(-1)] : [null, null];
}

export function renewalWindow(renewal: string): DayWindow {
  if (renewal === '本月续约') return monthWindow(0);
  if (renewal === '下月续约') return monthWindow(1);
  return renewal === '已续约' ? [null, todayKeyPlus(-1)] : [null, null];
}

/** Tells whether a stored date is in a window; false for an invalid date. */
export const dateIsIn = (date: unknown, window: DayWindow): boolean =>
  typeof date === 'string' && isInWindow(dayOf(date), window);
