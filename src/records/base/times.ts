import { toLocalDateKey } from '@/core/lib/dateKeys';
import { timeOf } from '@/core/lib/moments';

export { timeOf };

/** Thousands of them are compared. No month is shorter than 28 days. */
const PLAIN_DAY = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|1\d|2[0-8])$/;

/** The day key of such a time on this phone; the empty text when there is none. */
export const dayOf = (value: unknown): string =>
  typeof value === 'string' && PLAIN_DAY.test(value) ? value : toLocalDateKey(timeOf(value));

/** SQLite writes the UTC time without saying so. */
const WITHOUT_ZONE = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)$/;

/** When a record was made or changed, to compare two copies of it: a time without a zone is UTC. */
export const stampOf = (value: unknown): number =>
  timeOf(typeof value === 'string' ? value.replace(WITHOUT_ZONE, '$1T$2Z') : value);
