import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';

import { useScreenFocus } from '@/ui/basics/useScreenFocus';

import { filterOperations } from '../changes';
import { creatorItems, loadFilterChoices, NO_CHOICES, type PickOption } from './choices';
import type { ScopeCap } from './config';
import { type CreatorFilter, emptyFilter, isFromNetwork } from '../filter';
import { useFilterState } from '../useFilterState';

/** What the signed-in user may choose; `complete` asks again for what could not be loaded. */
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

interface CreatorFilterOptions {
  pageType: string;
  cap: ScopeCap;
  /** The selector is open. */
  isOpen: boolean;
  /** Hears of every change, also of those that nobody has made by hand. */
  onFilterChange?: (filter: CreatorFilter) => void;
}

/** The filter of the app, what may be chosen for it, and the means to do so. */
export function useCreatorFilter({ pageType, cap, isOpen, onFilterChange }: CreatorFilterOptions) {
  const { filter, isLoaded, updateFilter, reloadFilter, state } = useFilterState(pageType);
  const { choices, isLoading, complete } = useFilterChoices(cap);
  const [creators, setCreators] = useState<readonly PickOption[] | null>(null);

  const store = async (next: CreatorFilter) => {
    await updateFilter(next);
    onFilterChange?.(next);
  };

  // Another page may have changed it.
  const isFocused = useScreenFocus();
  const comeBack = useEffectEvent(() => {
    void reloadFilter();
    complete();
  });
  useEffect(() => {
    if (isFocused) comeBack();
  }, [isFocused]);

  const { edition, scopeOptions, areScopesKnown, displayId } = choices;
  const isRefused =
    isLoaded && areScopesKnown && filter.scope !== null && !scopeOptions.includes(filter.scope);
  const refuse = useEffectEvent(() => {
    const next = state.refuseScope(scopeOptions);
    if (next) onFilterChange?.(next);
  });
  // Before it is drawn, so that its name does not flash up.
  useLayoutEffect(() => {
    if (isRefused) refuse();
  }, [isRefused]);

  const dropNetworkChoice = useEffectEvent(async () => {
    if (isFromNetwork(await reloadFilter(), displayId)) await store(emptyFilter());
  });
  useEffect(() => {
    if (edition === 'offline') void dropNetworkChoice();
  }, [edition]);

  const open = useEffectEvent(complete);
  useEffect(() => {
    if (isOpen) open();
  }, [isOpen]);
  useEffect(() => {
    if (isOpen && !isLoading) void creatorItems(choices).then(setCreators);
  }, [isOpen, isLoading, choices]);

  const people = creators ?? [];
  const operations = filterOperations((change) => void store(change(state.current().filter)), people);
  return { filter, isLoaded, choices, people, operations, isLoading: isLoading || creators === null };
}
