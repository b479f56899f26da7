import { todayKeyPlus, toLocalDateKey } from '@/core/lib/dateKeys';
import { type DayWindow, periodWindow } from '@/core/lib/dayWindows';
import { dayOf } from '@/records/base/times';

export const RANGE_LABELS = {
  today: '今日',
  yesterday: '昨日',
  week: '本周',
  month: '本月',
  year: '本年',
  custom: '自定义',
} as const;
export type Range = keyof typeof RANGE_LABELS;

export interface Period {
  range: Range;
  /** Days of the custom range, as typed. */
  start: string;
  end: string;
}

/** Returns the days that the list and the history show: calendar periods up to today. Null means all trips. */
export function listWindow({ range, start, end }: Period): DayWindow | null {
  if (range !== 'custom') return periodWindow(range);
  return start ? [start, end] : null;
}

/** Contains no day. */
const NO_DAYS: DayWindow = ['', ''];

/**
 * Returns the days to export. On purpose, week and month reach a whole week or month back from today, without
 * an end date.
 */
export function exportWindow(period: Period): DayWindow | null {
  const now = new Date();
  switch (period.range) {
    case 'week':
      return [todayKeyPlus(-7), null];
    case 'month':
      return [toLocalDateKey(new Date(now.getFullYear(), now.getMonth() - 1, now.getDate())), null];
    case 'year':
      return [periodWindow('year')[0], null];
    case 'custom': {
      if (!period.start || !period.end) return null;
      const [start, end] = [dayOf(period.start), dayOf(period.end)];
      return start && end ? [start, end] : NO_DAYS;
    }
    default:
      return listWindow(period);
  }
}
