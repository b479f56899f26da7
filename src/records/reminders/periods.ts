import { todayKey, todayKeyPlus, toLocalDateKey } from '@/core/lib/dateKeys';

/** The days of a period as keys: `from` belongs to it, `until` no more. */
interface PeriodWindow {
  from: string;
  until: string;
}

/** Weeks and months roll: they begin today. Null for "all" and whatever else is no period. */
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
