import { useState } from 'react';

import { useWatched } from '@/core/lib/Watched';

import { HumanCheck } from './humanCheck';

/** The screen's human check: what to do with it, and its present state. Card and dialogs share it. */
export function useHumanCheck() {
  const [check] = useState(() => new HumanCheck());
  return { check, state: useWatched(check) };
}
