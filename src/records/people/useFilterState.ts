import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';

import { FilterState } from './FilterState';

/** The filter of the app for one page. */
export function useFilterState(pageKey: string) {
  const [state] = useState(() => new FilterState());
  const { filter, isLoaded } = useWatched(state);

  useEffect(() => {
    void state.reload();
    return state.stop;
  }, [state, pageKey]);

  return { filter, isLoaded, updateFilter: state.update, reloadFilter: state.reload, state };
}
