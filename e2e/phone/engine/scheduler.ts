import type { Clock } from './Clock';

type Work = (isLate: boolean) => unknown;

/** The global `nativeRuntimeScheduler`. Between two pieces of React's work events may come, as on a phone. */
export function runtimeScheduler(clock: Clock) {
  return {
    unstable_ImmediatePriority: 1,
    unstable_UserBlockingPriority: 2,
    unstable_NormalPriority: 3,
    unstable_LowPriority: 4,
    unstable_IdlePriority: 5,
    unstable_scheduleCallback(_priority: number, first: Work) {
      const task = { isCancelled: false };
      const plan = (work: Work) =>
        clock.after(0, () => {
          const more = task.isCancelled ? null : work(false);
          if (typeof more === 'function') plan(more as Work);
        });
      plan(first);
      return task;
    },
    unstable_cancelCallback: (task: { isCancelled: boolean }) => void (task.isCancelled = true),
    unstable_getCurrentPriorityLevel: () => 3,
    unstable_shouldYield: () => false,
    unstable_requestPaint: () => undefined,
    unstable_now: () => clock.now,
  };
}
