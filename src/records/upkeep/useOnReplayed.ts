import { useOnFocus } from '@/core/navigation/focus';

import { onReplayed } from './autoCustomerSync';

/** Reads anew while the screen is in view, when what it shows may be old. */
export function useOnReplayed(read: () => unknown): void {
  useOnFocus(() => onReplayed(() => void read()));
}
