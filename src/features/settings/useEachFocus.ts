import { useEffect, useEffectEvent } from 'react';

import { useScreenFocus } from '@/ui';

/**
 * Refreshes something whenever the screen comes into view, the first time too. `isStill` tells whether it has been in
 * view ever since. A failure leaves what is shown.
 */
export function useEachFocus(refresh: (isStill: () => boolean) => Promise<unknown>): void {
  const isFocused = useScreenFocus();
  const run = useEffectEvent(refresh);
  useEffect(() => {
    if (!isFocused) return;
    let isStill = true;
    run(() => isStill).catch(() => undefined);
    return () => {
      isStill = false;
    };
  }, [isFocused]);
}
