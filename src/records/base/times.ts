import { toLocalDateKey } from '@/core/lib/dateKeys';
import { timeOf } from '@/core/lib/moments';

export { timeOf };

/**
 * Shortcut for plain dates, because thousands are compared. Days above 28 take the slower way, as not every
 * month has them.
 */
const PLAIN_DAY = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|1\d|2[0-8])$/;

/** Returns the day of a date or time in this phone's time zone, as "YYYY-MM-DD"; '' if there is none. */
export const dayOf = (value: unknown): string =>
  typeof value === 'string' && PLAIN_DAY.test(value) ? value : toLocalDateKey(timeOf(value));

/** Returns the day that a text begins with. Unlike `dayOf`, this ignores the phone's time zone. */
export const dayIn = (text: unknown): string => String(text || '').slice(0, 10);

/** A time without a time zone, as SQLite writes it. It is in UTC. */
const WITHOUT_ZONE = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)$/;

/**
 * Returns when a record was created or changed, for comparing two copies of it. Times without a time zone are
 * read as UTC.
 */
export const stampOf = (value: unknown): number =>
  timeOf(typeof value === 'string' ? value.replace(WITHOUT_ZONE, '$1T$2Z') : value);
