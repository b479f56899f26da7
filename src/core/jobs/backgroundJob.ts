import { onNetworkBack } from '@/core/backend/reachability';
import { onNetworkEntered } from '@/core/session/netToken';
import { onAppState } from '@/platform/appState';

export interface JobSchedule {
  /** Delay of the first run; 0 starts it at once. Without it, there is no run at the start. */
  firstAfterMs?: number;
  everyMs?: number;
  /** Runs on return to the foreground; with `afterBackgroundMs`, only after a longer time in the background. */
  onForeground?: boolean | { afterBackgroundMs: number };
  onNetworkBack?: boolean;
  /** Runs right after a sign-in to the network edition. */
  onSignIn?: boolean;
  /** Minimum time between the starts of two runs; earlier ones are skipped. */
  minimumGapMs?: number;
}

export type JobOccasion = 'start' | 'interval' | 'foreground' | 'network' | 'signIn';

/** Occasions that start another run if one is in progress, since that may have begun too early for them. */
const RERUN_FOR: readonly JobOccasion[] = ['network', 'signIn'];

/**
 * Runs a job on its schedule until the returned function is called. Only one run at a time: others are skipped
 * meanwhile, but a sign-in or the network's return starts one afterwards. Errors are ignored. The job should
 * check `isStopped` before it shows or stores a late result.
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
    if (running && RERUN_FOR.includes(occasion)) missed = occasion;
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
