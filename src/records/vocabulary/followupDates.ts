import { addDaysLocal, diffDays, toLocalDateKey, workdayKey } from '@/core/lib/dateKeys';

/** The quick choices of the customer and visit forms for the next follow-up. */
export const QUICK_FOLLOW_UPS = [
  { label: '明天', kind: 'tomorrow' },
  { label: '后天', kind: 'dayAfterTomorrow' },
  { label: '下个星期', kind: 'nextWeek' },
  { label: '下个月', kind: 'nextMonth' },
  { label: '年底', kind: 'yearEnd' },
] as const;

/** The time of day that a quick choice sets. */
export const QUICK_FOLLOW_UP_TIME = '10:30';

/**
 * Returns a random day from 10 October, tomorrow at the earliest, to 30 December, so that the year's renewals
 * don't all fall on one day. Returns tomorrow when no such day is left.
 */
function someDayBeforeYearEnd(now: Date): Date {
  const tomorrow = addDaysLocal(now, 1);
  const october = new Date(now.getFullYear(), 9, 10);
  const first = tomorrow > october ? tomorrow : october;
  const days = diffDays(toLocalDateKey(first), `${now.getFullYear()}-12-31`);
  return addDaysLocal(first, Math.floor(Math.random() * Math.max(days, 0)));
}

function chosenDay(kind: string, now: Date): Date {
  switch (kind) {
    case 'tomorrow':
      return addDaysLocal(now, 1);
    case 'dayAfterTomorrow':
      return addDaysLocal(now, 2);
    case 'nextWeek':
      return addDaysLocal(now, 7);
    case 'nextMonth': {
      // In a shorter month, the date overflows into the next one.
      const day = new Date(now);
      day.setMonth(day.getMonth() + 1);
      return day;
    }
    case 'yearEnd':
      return someDayBeforeYearEnd(now);
    default:
      return now;
  }
}

/** Returns the day key for a quick choice. Weekends move to Monday. */
export function quickFollowUpDate(kind: string, now: Date | number | string = new Date()): string {
  const day = chosenDay(kind, new Date(now));
  return workdayKey(day);
}
