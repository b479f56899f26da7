import { startBackgroundJob } from '@/core/jobs/backgroundJob';

import { syncService } from './keepAlive';
import { recoverSession, refreshAfterUpgrade } from './sessionRecovery';

/** Keeps the background service in step with the session, and the session with the backend after a long absence. */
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
