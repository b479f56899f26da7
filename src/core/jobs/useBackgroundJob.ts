import { useEffect, useEffectEvent } from 'react';

import { type JobOccasion, type JobSchedule, startBackgroundJob } from './backgroundJob';

/** Runs a background job while the component is mounted. Uses the first schedule, but the latest `work`. */
export function useBackgroundJob(
  schedule: JobSchedule,
  work: (isStopped: () => boolean, occasion: JobOccasion) => Promise<unknown>,
): void {
  const newestWork = useEffectEvent(work);
  const start = useEffectEvent(() =>
    startBackgroundJob(schedule, (isStopped, occasion) => newestWork(isStopped, occasion)),
  );
  useEffect(() => start(), []);
}
