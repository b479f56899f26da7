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

/**
 * Sends what is waiting, regularly and as soon as the user or the network is back. Mounted once, by the root
 * layout.
 */
export function useAutoCustomerSync(): void {
  useBackgroundJob(SCHEDULE, (_, occasion) => runAutoCustomerSync(!UNFORCED.includes(occasion)));
}
