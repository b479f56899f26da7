import type { Reachability } from '@/platform/network/types';

/** Connected, and the internet not reported out of reach; what is not known counts as given. */
export const isReachable = ({ isConnected, isInternetReachable }: Reachability): boolean =>
  isConnected !== false && isInternetReachable !== false;

/** Tells with each report whether the network has just come back after having been reported gone. */
export function cameBackTest(available: (state: Reachability) => boolean = isReachable) {
  let wasGone = false;
  return (state: Reachability): boolean => {
    const isThere = available(state);
    const cameBack = isThere && wasGone;
    wasGone = !isThere;
    return cameBack;
  };
}
