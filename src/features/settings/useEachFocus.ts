import { useOnFocus } from '@/core/navigation/focus';

/**
 * Calls `refresh` whenever the screen is focused, including the first time. `isStill` tells whether it has been
 * focused ever since. Errors are ignored.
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
