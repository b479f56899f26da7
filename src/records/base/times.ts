import { toLocalDateKey } from '@/core/lib/dateKeys';
import { timeOf } from '@/core/lib/moments';

export { timeOf };

/** The day key of such a time on this phone; the empty text when there is none. */
export const dayOf = (value: unknown): string => toLocalDateKey(timeOf(value));
