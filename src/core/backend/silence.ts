import { apiFetch, LONG_TIMEOUT_MS } from './apiClient';

/**
 * How long the backend may be silent. Leaves time for the steps before and after, so that the user gets an
 * error within twenty seconds.
 */
const SILENT_MS = 18_000;

/**
 * Runs long work that the user waits for, such as uploading pictures on a slow connection. A small request sent
 * alongside tells whether the backend answers at all; if it doesn't, the signal aborts the work.
 */
export async function runWhileBackendAnswers<Result>(
  work: (silence: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), SILENT_MS);
  const end = () => clearTimeout(timer);
  // If this request fails, the next one may still work, so the work goes on.
  apiFetch('/settings', { timeLimitMs: LONG_TIMEOUT_MS }).then(end, end);
  return work(silence.signal).finally(end);
}
