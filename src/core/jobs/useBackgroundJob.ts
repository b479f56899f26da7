import { useEffect, useEffectEvent } from 'react';

import { type JobOccasion, type JobSchedule, startBackgroundJob } from './backgroundJob';

/** A job that lives as long as the component; the schedule is read once, the work is always the newest. */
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
