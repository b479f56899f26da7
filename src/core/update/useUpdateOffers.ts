import { useEffect } from 'react';

import type { AppMode } from '@/core/session/connectionMode';

import { scheduleDailyPrompt, startInstallReminder } from './updatePrompt';

/** What a tab frame does for updates; the daily question may have to wait for something more important. */
export function useUpdateOffers(edition: AppMode, mayAsk: boolean): void {
  useEffect(() => startInstallReminder(), []);
  useEffect(() => (mayAsk ? scheduleDailyPrompt(edition) : undefined), [edition, mayAsk]);
}
