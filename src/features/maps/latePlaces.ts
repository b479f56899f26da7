import type { JobSchedule } from '@/core/jobs/backgroundJob';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';

import { placeWaiting } from './placing';

const SCHEDULE: JobSchedule = {
  firstAfterMs: 10_000,
  onForeground: true,
  onNetworkBack: true,
  onSignIn: true,
};

/** Mounted once, by the root layout: customers who were saved without signal get their place. */
export const useLatePlaces = (): void => useBackgroundJob(SCHEDULE, placeWaiting);
