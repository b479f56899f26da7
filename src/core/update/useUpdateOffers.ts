import { useEffect } from 'react';

import type { AppMode } from '@/core/session/connectionMode';

import { scheduleDailyPrompt, startInstallReminder } from './updatePrompt';

/** Offers updates on an edition's tabs. The daily prompt waits for `mayAsk`, as other things may come first. */
export function useUpdateOffers(edition: AppMode, mayAsk: boolean): void {
  useEffect(() => startInstallReminder(), []);
  useEffect(() => (mayAsk ? scheduleDailyPrompt(edition) : undefined), [edition, mayAsk]);
}
