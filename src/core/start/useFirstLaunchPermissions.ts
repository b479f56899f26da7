import { useEffect, useRef } from 'react';

import { askFirstLaunchPermissions, type PermissionPrompt } from './firstLaunchPermissions';

/** Runs the questions once in the life of the screen, from when it is enabled; leaving ends them after the present one. */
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
