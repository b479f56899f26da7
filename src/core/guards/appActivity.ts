import { apiFetch } from '@/core/backend/apiClient';
import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { isNetSessionActive } from '@/core/session/netToken';

const BETWEEN_REPORTS_MS = 3_000;

/** Tells the backend each time the app is opened or comes back after a while. */
export function startAppActivity(): () => void {
  let lastSentAt = -Infinity;
  return startBackgroundJob(
    { firstAfterMs: 0, onForeground: { afterBackgroundMs: 30_000 } },
    async (isStopped) => {
      if (Date.now() - lastSentAt < BETWEEN_REPORTS_MS || !(await isNetSessionActive()) || isStopped())
        return;
      lastSentAt = Date.now();
      await apiFetch('/api/v1/auth/app-open', { method: 'POST', body: '{}', timeLimitMs: 6_000 });
    },
  );
}
