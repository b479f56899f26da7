import { withoutSealed } from '@/records/base/sealedText';

import type { Save } from './saves';
import type { SaveStore } from './store';

/** Tells screens and messages when a run has ended in which the backend has accepted or refused something. */

export interface Refused {
  name: string;
  reason: string;
}
const listeners = new Set<(refused: readonly Refused[]) => void>();
let runs = 0;
/** What was refused since the last report. Null if nothing was accepted either. */
let news: Refused[] | null = null;

export const noteArrival = (): void => void (news ??= []);

/**
 * Adds a refusal to the next report. Don't call this for a form that is still open, since it reports the
 * refusal itself.
 */
export const noteRefusal = (save: Save, reason: string): void =>
  void (news ??= []).push({ name: withoutSealed(save).name || '未命名', reason });

export function onSent(listener: (refused: readonly Refused[]) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Returns how many such runs have ended. */
export const sentRuns = (): number => runs;

/**
 * Calls `work` once after the next such run, or at once if one has ended since `since`, while the queue was
 * being read.
 */
export function onNextSent(work: () => unknown, since: number): void {
  if (since !== runs) return void work();
  const end = onSent(() => {
    end();
    work();
  });
}

export async function endRun(stores: readonly SaveStore[]): Promise<void> {
  const refused = news;
  news = null;
  if (refused) {
    runs += 1;
    listeners.forEach((listener) => listener(refused));
  }
  for (const store of stores) await store.tidy().catch(() => undefined);
}
