import { useState } from 'react';

import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { useWatched } from '@/core/lib/Watched';

import { HumanCheck } from './humanCheck';

const AGE_CHECK_MS = 5_000;

/** The screen's human check: what to do with it, and its present state. Card and dialogs share it. */
export function useHumanCheck() {
  const [check] = useState(() => new HumanCheck());
  useBackgroundJob({ everyMs: AGE_CHECK_MS, onForeground: true }, check.renewWhenOld);
  return { check, state: useWatched(check) };
}
