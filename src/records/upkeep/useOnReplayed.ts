import { useOnFocus, useOnNewDay } from '@/core/navigation/focus';

import { onReplayed } from './autoCustomerSync';

/** Reads anew while the screen is in view, when what it shows may be old; `read` answers when it has. */
export function useOnReplayed(read: () => Promise<unknown> | false | null): void {
  useOnFocus(() => onReplayed(() => read()));
  useOnNewDay(read);
}
