import { addDaysLocal, todayKey, todayKeyPlus, toLocalDateKey } from './dateKeys';
import { timeOf } from './moments';

/** A range of date keys, both included; null for an open end. */
export type DayWindow = readonly [from: string | null, to: string | null];

/** Returns false for an empty key. */
export const isInWindow = (day: string, [from, to]: DayWindow): boolean =>
  day !== '' && (from === null || day >= from) && (to === null || day <= to);

/**
 * Returns a test for whether a time is within these days, both included. For long lists: it formats no time
 * as a day, which would take too long.
 */
export function timeTest([first, last]: readonly [string, string]): (time: unknown) => boolean {
  const [from, until] = [timeOf(first), addDaysLocal(last, 1).getTime()];
  return (time) => {
    const moment = timeOf(time);
    return moment >= from && moment < until;
  };
}

/** Returns the Monday and Sunday of a week relative to the current one: 0 is this week, -1 the last. */
export function weekWindow(weeksFromNow: number): [string, string] {
  const toMonday = 7 * weeksFromNow - ((new Date().getDay() + 6) % 7);
  return [todayKeyPlus(toMonday), todayKeyPlus(toMonday + 6)];
}

/** Returns the first and last day of a month relative to the current one: 0 is this month, -1 the last. */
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
  /** Begins on the same day three months ago; if that month is too short, the date moves into the next one. */
  quarter: () => {
    const now = new Date();
    return [toLocalDateKey(new Date(now.getFullYear(), now.getMonth() - 3, now.getDate())), todayKey()];
  },
  year: () => [`${new Date().getFullYear()}-01-01`, todayKey()],
} satisfies Record<string, () => [string, string]>;

type Period = keyof typeof PERIODS;

export const periodWindow = (period: Period): [string, string] => PERIODS[period]();

/** Returns the range from the latest Sunday (today included) on, with an open end. */
export const sinceSunday = (): DayWindow => [todayKeyPlus(-new Date().getDay()), null];
