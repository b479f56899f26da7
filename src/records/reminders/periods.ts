import { todayKey, todayKeyPlus, toLocalDateKey } from '@/core/lib/dateKeys';

/** The days of a period: from `from` up to but not including `until`. */
interface PeriodWindow {
  from: string;
  until: string;
}

/** Weeks and months begin today. Returns null for "all" and unknown periods. */
export function periodWindow(period: string | undefined): PeriodWindow | null {
  const today = todayKey();
  switch (period) {
    case 'today':
      return { from: today, until: todayKeyPlus(1) };
    case 'tomorrow':
      return { from: todayKeyPlus(1), until: todayKeyPlus(2) };
    case 'week':
      return { from: today, until: todayKeyPlus(7) };
    case 'month': {
      const nextMonth = new Date();
      nextMonth.setMonth(nextMonth.getMonth() + 1);
      return { from: today, until: toLocalDateKey(nextMonth) };
    }
    case 'expired':
      return { from: '', until: today };
    default:
      return null;
  }
}
