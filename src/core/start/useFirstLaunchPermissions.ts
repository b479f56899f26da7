import { useEffect, useRef } from 'react';

import { askFirstLaunchPermissions, type PermissionPrompt } from './firstLaunchPermissions';

/** Asks for the permissions once, as soon as `enabled` is true. Leaving the screen ends the questions. */
export function useFirstLaunchPermissions(enabled: boolean, skip: readonly PermissionPrompt[] = []): void {
  const started = useRef(false);
  const skipped = skip.join();
  useEffect(() => {
    if (!enabled || started.current) return;
    started.current = true;
    let stopped = false;
    void askFirstLaunchPermissions(skipped.split(',') as PermissionPrompt[], () => stopped);
    return () => {
      stopped = true;
    };
  }, [enabled, skipped]);
}
