import { useEffect, useEffectEvent, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useScreenFocus } from '@/ui/basics/useScreenFocus';

import { filterOperations } from '../changes';
import { creatorItems, loadFilterChoices, NO_CHOICES, type PickOption } from './choices';
import type { ScopeCap } from './config';
import type { CreatorFilter } from '../filter';
import type { PagePeople } from '../PagePeople';

/** Loads what the signed-in user may choose. `complete` retries what couldn't be loaded. */
function useFilterChoices(cap: ScopeCap) {
  const [choices, setChoices] = useState(NO_CHOICES);
  const [attempt, setAttempt] = useState(0);
  const [state, setState] = useState<'loading' | 'complete' | 'incomplete'>('loading');

  useEffect(() => {
    let isGone = false;
    const load = loadFilterChoices(cap, (part) => {
      if (!isGone) setChoices((before) => ({ ...before, ...part }));
    });
    void load.then((isComplete) => isGone || setState(isComplete ? 'complete' : 'incomplete'));
    return () => void (isGone = true);
  }, [cap, attempt]);

  const complete = () => {
    if (state !== 'incomplete') return;
    setState('loading');
    setAttempt(attempt + 1);
  };
  return { choices, isLoading: state === 'loading', complete };
}

/**
 * Returns what the user may choose on a page, and the operations for it. `isOpen`: whether the selector is
 * open.
 */
export function useFilterState(
  page: PagePeople,
  isOpen: boolean,
  onFilterChange: (filter: CreatorFilter) => void,
) {
  const { choices, isLoading, complete } = useFilterChoices(useWatched(page).cap);
  const [creators, setCreators] = useState<readonly PickOption[] | null>(null);

  const isFocused = useScreenFocus();
  const tryAgain = useEffectEvent(complete);
  useEffect(() => {
    if (isFocused || isOpen) tryAgain();
  }, [isFocused, isOpen]);
  useEffect(() => {
    if (isOpen && !isLoading) void creatorItems(choices).then(setCreators);
  }, [isOpen, isLoading, choices]);

  const people = creators ?? [];
  const operations = filterOperations((change) => onFilterChange(change(page.current().filter!)), people);
  return { choices, people, operations, isLoading: isLoading || creators === null };
}
