import { useOnFocus, useOnNewDay } from '@/core/navigation/focus';

import { onDataOutdated } from './autoCustomerSync';

/**
 * Reads a screen's data again while it is in view, when that may be outdated. `read` returns a promise that
 * resolves when it is done.
 */
export function useOnDataOutdated(read: () => Promise<unknown> | false | null): void {
  useOnFocus(() => onDataOutdated(() => read()));
  useOnNewDay(read);
}
