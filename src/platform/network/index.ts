import { addNetworkStateListener, getNetworkStateAsync, type NetworkState } from 'expo-network';

import type { Reachability } from './types';

const reachability = ({ isConnected, isInternetReachable }: NetworkState): Reachability => ({
  isConnected: isConnected ?? null,
  isInternetReachable: isInternetReachable ?? null,
});

export const getReachability = async (): Promise<Reachability> => reachability(await getNetworkStateAsync());

export function onReachability(listener: (state: Reachability) => void): () => void {
  const subscription = addNetworkStateListener((state) => listener(reachability(state)));
  return () => subscription.remove();
}
