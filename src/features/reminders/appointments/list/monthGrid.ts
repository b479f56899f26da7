import { toLocalDateKey } from '@/core/lib/dateKeys';

export const WEEKDAY_NAMES = ['一', '二', '三', '四', '五', '六', '日'];

/** The first day of the month that lies so many months from that day's. */
export const monthFrom = (day: Date, months = 0): Date =>
  new Date(day.getFullYear(), day.getMonth() + months, 1);

/** The weeks of a month from Monday to Sunday, as day keys; null where a day is another month's. */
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
