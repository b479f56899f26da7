/** Calendar days of the device's own time zone as "YYYY-MM-DD"; as texts they sort and compare like the days. */
import { type Moment, toDate } from './moments';

export const DAY_MS = 86_400_000;

export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** The empty text when the value is no valid moment. */
export function toLocalDateKey(value: Moment): string {
  const date = toDate(value);
  if (Number.isNaN(date.getTime())) return '';
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

export const todayKey = (): string => toLocalDateKey(Date.now());

/** Keeps the time of day, also across a change of the clocks. */
export function addDaysLocal(value: Moment, days: number): Date {
  const date = toDate(value);
  date.setDate(date.getDate() + days);
  return date;
}

/** The key of that day; of the Monday after it when it falls on a weekend. */
export const workdayKey = (day: Date): string =>
  toLocalDateKey(addDaysLocal(day, { 6: 2, 0: 1 }[day.getDay()] ?? 0));

export const todayKeyPlus = (days: number): string => toLocalDateKey(addDaysLocal(Date.now(), days));

/** Midnight of that day; null for a text of another form. */
export function dateKeyToLocal(key: string | null | undefined): Date | null {
  const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec((key ?? '').trim());
  if (!parts) return null;
  const date = new Date(2000, 0, 1);
  date.setFullYear(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]));
  return date;
}

/** Whole days from one key to the other; 0 when either is no day. */
export function diffDays(from: string | null | undefined, to: string | null | undefined): number {
  const [start, end] = [dateKeyToLocal(from), dateKeyToLocal(to)];
  return start && end ? Math.round((end.getTime() - start.getTime()) / DAY_MS) : 0;
}
