import { useEffect, useEffectEvent } from 'react';

import { askFirstLaunchPermissions, type PermissionPrompt } from './firstLaunchPermissions';

/** Asks for the permissions once, as soon as `enabled` is true. Leaving the screen ends the questions. */
export function useFirstLaunchPermissions(enabled: boolean, skip: readonly PermissionPrompt[] = []): void {
  const ask = useEffectEvent((isStopped: () => boolean) => askFirstLaunchPermissions(skip, isStopped));
  useEffect(() => {
    if (!enabled) return;
    let stopped = false;
    void ask(() => stopped);
    return () => {
      stopped = true;
    };
  }, [enabled]);
}
