import { toLocalDateKey } from '@/core/lib/dateKeys';

export const WEEKDAY_NAMES = ['一', '二', '三', '四', '五', '六', '日'];

/** Returns the first day of the month that comes `months` after that of `day`. */
export const monthFrom = (day: Date, months = 0): Date =>
  new Date(day.getFullYear(), day.getMonth() + months, 1);

/** Returns the weeks of a month as day keys, Monday first; null for days of other months. */
export function monthGrid(day: Date): (string | null)[][] {
  const first = monthFrom(day);
  const [year, month] = [first.getFullYear(), first.getMonth()];
  const leading = (first.getDay() + 6) % 7;
  const days = new Date(year, month + 1, 0).getDate();
  return Array.from({ length: Math.ceil((leading + days) / 7) }, (_, week) =>
    WEEKDAY_NAMES.map((_name, weekday) => {
      const date = week * 7 + weekday - leading + 1;
      return date >= 1 && date <= days ? toLocalDateKey(new Date(year, month, date)) : null;
    }),
  );
}
