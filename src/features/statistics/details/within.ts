import { withTimeout } from '@/core/lib/async';

/** Returns the fallback when the work fails or times out. */
export const within = <Result>(
  milliseconds: number,
  work: Promise<Result>,
  fallback: Result,
): Promise<Result> => withTimeout(work, milliseconds, 'late').catch(() => fallback);
