import { useState } from 'react';

import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { useWatched } from '@/core/lib/Watched';

import { HumanCheck } from './humanCheck';

const AGE_CHECK_MS = 5_000;

/** Returns the screen's human check and its state. The sign-in card and its dialogs share it. */
export function useHumanCheck() {
  const [check] = useState(() => new HumanCheck());
  useBackgroundJob({ everyMs: AGE_CHECK_MS, onForeground: true }, check.renewWhenOld);
  return { check, state: useWatched(check) };
}
