import { toLocalDateKey } from '@/core/lib/dateKeys';
import { timeOf } from '@/core/lib/moments';

export { timeOf };

/** The day key of such a time on this phone; the empty text when there is none. */
export const dayOf = (value: unknown): string => toLocalDateKey(timeOf(value));

/** SQLite writes the UTC time without saying so. */
const WITHOUT_ZONE = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)$/;

/** When a record was made or changed, to compare two copies of it: a time without a zone is UTC. */
export const stampOf = (value: unknown): number =>
  timeOf(typeof value === 'string' ? value.replace(WITHOUT_ZONE, '$1T$2Z') : value);
