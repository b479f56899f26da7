import { apiFetch, onSessionInvalid, type SessionInvalidReason } from '@/core/backend/apiClient';
import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { getAppModeOr } from '@/core/session/connectionMode';
import { isNetSessionActive } from '@/core/session/netToken';

import { tellSessionEnd } from './sessionEnd';

/** Several requests may report the end of the same session; the user gets one message. */
const SAME_END_MS = 3_000;

const TEXTS: Record<SessionInvalidReason, [title: string, message: string]> = {
  maintenance: ['系统维护中', '管理员正在维护系统，暂时无法使用网络版，请稍后再试。'],
  disabled: ['账号已被禁用', '你的账号已被管理员禁用，无法继续使用，请联系管理员。'],
  kicked: ['已被强制下线', '你的账号已被管理员强制下线，请重新登录。'],
  expired: ['需要重新登录', '你的登录已过期，为账号安全请重新登录。'],
};

/**
 * Opens the sign-in screen and tells the user why the backend has ended the session. Asks the backend every 30
 * seconds, so that this is noticed soon.
 */
export function startSessionGuard(openRoute: (path: string) => void): () => void {
  let stopped = false;
  let lastEndAt = -Infinity;

  const stopListening = onSessionInvalid((reason) => {
    if (Date.now() - lastEndAt < SAME_END_MS) return;
    lastEndAt = Date.now();
    void getAppModeOr('network').then((mode) => {
      if (stopped || mode === 'offline') return;
      void tellSessionEnd(...TEXTS[reason], openRoute);
    });
  });
  const stopAsking = startBackgroundJob(
    { firstAfterMs: 0, everyMs: 30_000, onForeground: true },
    async () => {
      // `apiFetch` itself detects in the answer that the session has ended.
      if (await isNetSessionActive()) await apiFetch('/api/v1/auth/check-status');
    },
  );

  return () => {
    stopped = true;
    stopListening();
    stopAsking();
  };
}
