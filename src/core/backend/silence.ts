import { apiFetch, PATIENT_MS } from './apiClient';

/** With what comes before and after, the user hears of it within twenty seconds. */
const SILENT_MS = 18_000;

/**
 * For work that may take its time, as pictures do on a slow line, while somebody waits for it. A small question asked
 * beside it tells whether the backend answers at all; where it doesn't, the signal ends the work.
 */
export async function unlessSilent<Result>(work: (silence: AbortSignal) => Promise<Result>): Promise<Result> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), SILENT_MS);
  const end = () => clearTimeout(timer);
  // One that breaks off says nothing of the next.
  apiFetch('/settings', { timeLimitMs: PATIENT_MS }).then(end, end);
  return work(silence.signal).finally(end);
}
