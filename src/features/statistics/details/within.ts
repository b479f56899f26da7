import { withTimeout } from '@/core/lib/async';

/** The fallback when the work fails or is late. */
export const within = <Result>(
  milliseconds: number,
  work: Promise<Result>,
  fallback: Result,
): Promise<Result> => withTimeout(work, milliseconds, 'late').catch(() => fallback);
