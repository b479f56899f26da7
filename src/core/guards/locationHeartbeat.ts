import { apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, readEnvelope } from '@/core/backend/envelope';
import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { collectGpsPayload, hasGps } from '@/core/location/gpsPayload';
import {
  clearNetSession,
  createSessionEndCheck,
  isNetLoggedIn,
  isNetSessionActive,
  isNetSessionExpired,
} from '@/core/session/netToken';

import { tellSessionEnd } from './sessionEnd';
import { NETWORK_LOGIN_ROUTE } from './signOut';

type HeartbeatAnswer = ApiEnvelope & { forceRelogin?: unknown };

const EVERY_MS = 1_200_000;
const BETWEEN_BEATS_MS = 60_000;

/** Reports where the phone is; the backend may answer that the user must sign in again. */
export function startLocationHeartbeat(openRoute: (path: string) => void): () => void {
  let lastSentAt = -Infinity;

  async function beat(isStopped: () => boolean): Promise<void> {
    if (!(await isNetSessionActive()) || isStopped()) return;
    const hasEnded = createSessionEndCheck();
    const forceRelogin = async (message: string) => {
      if (isStopped() || hasEnded()) return;
      await clearNetSession().catch(() => undefined);
      if (isStopped()) return;
      await tellSessionEnd('需要重新登录', message, openRoute);
    };

    if (await isNetSessionExpired()) return forceRelogin('你的登录已到期，为账号安全请重新登录。');
    if (Date.now() - lastSentAt < BETWEEN_BEATS_MS) return;
    const position = await collectGpsPayload();
    if (isStopped() || !hasGps(position)) return;
    lastSentAt = Date.now();
    const answer = await apiFetch('/api/v1/auth/location-heartbeat', {
      method: 'POST',
      body: JSON.stringify(position),
      timeLimitMs: 8_000,
    });
    if (answer.status === 401) {
      if (!(await isNetLoggedIn()) && !isStopped()) openRoute(NETWORK_LOGIN_ROUTE);
      return;
    }
    const { code, msg, forceRelogin: isForced }: HeartbeatAnswer = await readEnvelope(answer);
    if (code === 'FORCE_RELOGIN' || isForced === true)
      await forceRelogin(msg || '检测到异常登录，请重新登录。');
  }

  return startBackgroundJob(
    { firstAfterMs: 0, everyMs: EVERY_MS, onForeground: { afterBackgroundMs: 30_000 } },
    beat,
  );
}
