/** Null while the platform doesn't know. */
export interface Reachability {
  isConnected: boolean | null;
  isInternetReachable: boolean | null;
}
