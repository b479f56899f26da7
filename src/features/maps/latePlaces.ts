import type { JobSchedule } from '@/core/jobs/backgroundJob';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';

import { placePendingCustomers } from './placing';

const SCHEDULE: JobSchedule = {
  firstAfterMs: 10_000,
  onForeground: true,
  onNetworkBack: true,
  onSignIn: true,
};

/** Finds the positions of customers that were saved without network. Mounted once, by the root layout. */
export const useLatePlaces = (): void => useBackgroundJob(SCHEDULE, placePendingCustomers);
