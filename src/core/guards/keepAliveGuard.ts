import { startBackgroundJob } from '@/core/jobs/backgroundJob';

import { syncService } from './keepAlive';
import { recoverSession, refreshAfterUpgrade } from './sessionRecovery';

/**
 * Runs the keep-alive service while the user is signed in, and reloads the user's record after an upgrade or a
 * longer time in the background.
 */
export function startKeepAliveGuard(openRoute: (path: string) => void): () => void {
  let stopped = false;
  const recover = () => recoverSession((path) => !stopped && openRoute(path));
  const endings = [
    startBackgroundJob({ firstAfterMs: 0, everyMs: 60_000, onForeground: true }, syncService),
    startBackgroundJob({ firstAfterMs: 0 }, () => refreshAfterUpgrade(recover)),
    startBackgroundJob({ onForeground: { afterBackgroundMs: 30_000 } }, recover),
  ];
  return () => {
    stopped = true;
    for (const end of endings) end();
  };
}
