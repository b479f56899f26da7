import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';

import { runAutoCustomerSync } from './autoCustomerSync';
import { uploadOlderSitePhotos } from './olderSitePhotos';

const SCHEDULE = { firstAfterMs: 8000, everyMs: 600_000, onForeground: true, onNetworkBack: true };

/** Mounted once, by the root layout: sends what waits for the network, at once when it has come back. */
export function useAutoCustomerSync(): void {
  useBackgroundJob(SCHEDULE, async (_, occasion) => {
    await runAutoCustomerSync(occasion === 'start' || occasion === 'network');
    await uploadOlderSitePhotos();
  });
}
