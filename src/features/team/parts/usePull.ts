import { useState } from 'react';

/** Pulling down: `refreshing` until the load, which never fails, has ended. */
export function usePull(load: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false);
  const onRefresh = () => {
    setRefreshing(true);
    void load().then(() => setRefreshing(false));
  };
  return { refreshing, onRefresh };
}
