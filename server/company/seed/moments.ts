import { DAY, type ServiceTime } from '../base/time';

/** Returns a moment relative to the day of seeding: `at(time, -2, '10:30')`, `at(time, 1, '09:00')`. */
export const at = (time: ServiceTime, days: number, clock: string): number =>
  time.parse(`${time.day(time.now() + days * DAY)} ${clock}`)!;

/** Returns a time `days` days ago, but never a future one, even if the data is created early in the morning. */
export const ago = (time: ServiceTime, days: number, clock: string): number =>
  Math.min(at(time, -days, clock), time.now());
