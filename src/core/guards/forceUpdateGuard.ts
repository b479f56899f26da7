import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { markAppTransition } from '@/core/session/appTransition';
import { isNetSessionActive } from '@/core/session/netToken';
import { checkAppUpdate, type UpdateCheckResult } from '@/core/update/appUpdate';
import { presentUpdateDialog } from '@/core/update/updatePrompt';

import { clearSessionForLogout } from './signOut';

/** Minimum time between two sign-outs for an update. */
const AFTER_SIGN_OUT_MS = 60_000;

let signedOutAt = -Infinity;

/** Signs the user out when the backend no longer works with the installed version, and demands the update. */
export function startForceUpdateGuard(openRoute: (path: string) => void): () => void {
  const schedule = { firstAfterMs: 0, everyMs: 60_000, onForeground: true, minimumGapMs: 15_000 };
  return startBackgroundJob(schedule, async (isStopped) => {
    const kickOut = async (update: UpdateCheckResult) => {
      signedOutAt = Date.now();
      markAppTransition('force-update');
      const { nextRoute } = await clearSessionForLogout('network');
      if (isStopped()) return;
      openRoute(nextRoute);
      void presentUpdateDialog(update);
    };

    if (Date.now() - signedOutAt < AFTER_SIGN_OUT_MS || !(await isNetSessionActive())) return;
    const update = await checkAppUpdate();
    if (!isStopped() && update.ok && update.force) await kickOut(update);
  });
}
