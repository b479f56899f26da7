/** Date keys: days in the device's time zone as "YYYY-MM-DD". As strings they sort like the days. */
import { type Moment, toDate } from './moments';

export const DAY_MS = 86_400_000;

export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** Returns an empty string for an invalid date. */
export function toLocalDateKey(value: Moment): string {
  const date = toDate(value);
  if (Number.isNaN(date.getTime())) return '';
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

export const todayKey = (): string => toLocalDateKey(Date.now());

/** Adds days and keeps the time of day, even across a change to or from daylight saving time. */
export function addDaysLocal(value: Moment, days: number): Date {
  const date = toDate(value);
  date.setDate(date.getDate() + days);
  return date;
}

/** Returns the key of the day, or of the following Monday if it falls on a weekend. */
export const workdayKey = (day: Date): string =>
  toLocalDateKey(addDaysLocal(day, { 6: 2, 0: 1 }[day.getDay()] ?? 0));

export const todayKeyPlus = (days: number): string => toLocalDateKey(addDaysLocal(Date.now(), days));

/** Returns midnight of that day, or null for a text of another format. */
export function dateKeyToLocal(key: string | null | undefined): Date | null {
  const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec((key ?? '').trim());
  if (!parts) return null;
  const date = new Date(2000, 0, 1);
  date.setFullYear(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]));
  return date;
}

/** Returns the number of days between two keys; 0 if either is invalid. */
export function diffDays(from: string | null | undefined, to: string | null | undefined): number {
  const [start, end] = [dateKeyToLocal(from), dateKeyToLocal(to)];
  return start && end ? Math.round((end.getTime() - start.getTime()) / DAY_MS) : 0;
}
