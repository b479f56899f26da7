import type { JobOccasion, JobSchedule } from '@/core/jobs/backgroundJob';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';

import { runAutoCustomerSync } from './autoCustomerSync';

const SCHEDULE: JobSchedule = {
  firstAfterMs: 8000,
  everyMs: 600_000,
  onForeground: true,
  onNetworkBack: true,
  onSignIn: true,
};
const UNFORCED: readonly JobOccasion[] = ['interval', 'foreground'];

/** Mounted once, by the root layout: sends what waits, at once when its user or the network has come back. */
export function useAutoCustomerSync(): void {
  useBackgroundJob(SCHEDULE, (_, occasion) => runAutoCustomerSync(!UNFORCED.includes(occasion)));
}
