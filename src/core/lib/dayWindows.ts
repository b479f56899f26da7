import { todayKey, todayKeyPlus, toLocalDateKey } from './dateKeys';

/** Windows of days are pairs of day keys, both included; an open end is null. Keys compare as texts. */
export type DayWindow = readonly [from: string | null, to: string | null];

/** The empty key, which is no day, lies in none. */
export const isInWindow = (day: string, [from, to]: DayWindow): boolean =>
  day !== '' && (from === null || day >= from) && (to === null || day <= to);

/** Monday and Sunday of the week that lies so many weeks from now. */
export function weekWindow(weeksFromNow: number): [string, string] {
  const toMonday = 7 * weeksFromNow - ((new Date().getDay() + 6) % 7);
  return [todayKeyPlus(toMonday), todayKeyPlus(toMonday + 6)];
}

/** The first and the last day of the month that lies so many months from now. */
export function monthWindow(monthsFromNow: number): [string, string] {
  const now = new Date();
  const first = new Date(now.getFullYear(), now.getMonth() + monthsFromNow, 1);
  const last = new Date(now.getFullYear(), now.getMonth() + monthsFromNow + 1, 0);
  return [toLocalDateKey(first), toLocalDateKey(last)];
}

/** The periods that filters and statistics offer. Those that are still running end today. */
const PERIODS = {
  today: () => [todayKey(), todayKey()],
  yesterday: () => [todayKeyPlus(-1), todayKeyPlus(-1)],
  week: () => [weekWindow(0)[0], todayKey()],
  month: () => [monthWindow(0)[0], todayKey()],
  lastMonth: () => monthWindow(-1),
  /** From the same day three months back; a day that month lacks runs over into the next. */
  quarter: () => {
    const now = new Date();
    return [toLocalDateKey(new Date(now.getFullYear(), now.getMonth() - 3, now.getDate())), todayKey()];
  },
  year: () => [`${new Date().getFullYear()}-01-01`, todayKey()],
} satisfies Record<string, () => [string, string]>;

type Period = keyof typeof PERIODS;

export const periodWindow = (period: Period): [string, string] => PERIODS[period]();

/** From the latest Sunday on, without an end. */
export const sinceSunday = (): DayWindow => [todayKeyPlus(-new Date().getDay()), null];
