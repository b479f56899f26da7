import { useState } from 'react';

/** Returns the props for pull-to-refresh. `load` must not throw. */
export function usePull(load: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false);
  const onRefresh = () => {
    setRefreshing(true);
    void load().then(() => setRefreshing(false));
  };
  return { refreshing, onRefresh };
}
