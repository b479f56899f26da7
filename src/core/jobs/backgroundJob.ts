import { onNetworkBack } from '@/core/backend/reachability';
import { onNetworkEntered } from '@/core/session/netToken';
import { onAppState } from '@/platform/appState';

export interface JobSchedule {
  /** First run after this time; 0 at once, absent: no run of its own at the start. */
  firstAfterMs?: number;
  everyMs?: number;
  /** At a return to the foreground, with a number only after more than so long in the background. */
  onForeground?: boolean | { afterBackgroundMs: number };
  onNetworkBack?: boolean;
  /** Right after a sign-in to the network edition. */
  onSignIn?: boolean;
  /** Runs that begin sooner after the last one are skipped. */
  minimumGapMs?: number;
}

export type JobOccasion = 'start' | 'interval' | 'foreground' | 'network' | 'signIn';

/** A run that is under way may have begun too early for them. */
const MADE_UP: readonly JobOccasion[] = ['network', 'signIn'];

/**
 * Runs a job on its schedule until the returned function is called. One run at a time: what comes due meanwhile is
 * skipped, but a sign-in or the return of the network has a run after it. Failures are swallowed. The job asks
 * `isStopped` before it shows or stores a late result.
 */
export function startBackgroundJob(
  schedule: JobSchedule,
  work: (isStopped: () => boolean, occasion: JobOccasion) => Promise<unknown>,
): () => void {
  let stopped = false;
  let running = false;
  let lastBegan = -Infinity;
  let leftAt: number | null = null;
  let missed: JobOccasion | null = null;

  const run = async (occasion: JobOccasion) => {
    if (running && MADE_UP.includes(occasion)) missed = occasion;
    if (stopped || running || Date.now() - lastBegan < (schedule.minimumGapMs ?? 0)) return;
    running = true;
    lastBegan = Date.now();
    try {
      await work(() => stopped, occasion);
    } catch {
      // the next run tries again
    } finally {
      running = false;
    }
    const next = missed;
    missed = null;
    if (next) await run(next);
  };

  const endings: (() => void)[] = [];
  if (schedule.firstAfterMs === 0) void run('start');
  else if (schedule.firstAfterMs !== undefined) {
    const timer = setTimeout(() => void run('start'), schedule.firstAfterMs);
    endings.push(() => clearTimeout(timer));
  }
  if (schedule.everyMs) {
    const timer = setInterval(() => void run('interval'), schedule.everyMs);
    endings.push(() => clearInterval(timer));
  }
  const { onForeground } = schedule;
  if (onForeground) {
    endings.push(
      onAppState((state) => {
        if (state === 'background') leftAt = Date.now();
        if (state !== 'active') return;
        const away = leftAt === null ? 0 : Date.now() - leftAt;
        leftAt = null;
        if (onForeground === true || away > onForeground.afterBackgroundMs) void run('foreground');
      }),
    );
  }
  if (schedule.onNetworkBack) endings.push(onNetworkBack(() => void run('network')));
  if (schedule.onSignIn) endings.push(onNetworkEntered(() => void run('signIn')));
  return () => {
    stopped = true;
    for (const end of endings) end();
  };
}
