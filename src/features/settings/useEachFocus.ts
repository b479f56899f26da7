import { useOnFocus } from '@/core/navigation/focus';

/**
 * Refreshes something whenever the screen comes into view, the first time too. `isStill` tells whether it has been in
 * view ever since. A failure leaves what is shown.
 */
export function useEachFocus(refresh: (isStill: () => boolean) => Promise<unknown>): void {
  useOnFocus(() => {
    let isStill = true;
    refresh(() => isStill).catch(() => undefined);
    return () => {
      isStill = false;
    };
  });
}
