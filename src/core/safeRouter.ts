import { type Href, useLocalSearchParams, useRouter } from 'expo-router';
import { useLayoutEffect, useRef } from 'react';

import { backRoute, packedParam, pathWithParams, readRouteParams } from './routeParams';

/** The router whose `push`, `replace`, `navigate` and `setParams` carry any values to a screen as they are. */
export function useSafeRouter() {
  const router = useRouter();
  const params = useSafeSearchParams();
  const present = useRef<object>(params);
  useLayoutEffect(() => {
    present.current = params;
  }, [params]);

  return {
    ...router,
    push: (path: string, params: object = {}) => router.push(pathWithParams(path, params) as Href),
    replace: (path: string, params: object = {}) => router.replace(pathWithParams(path, params) as Href),
    navigate: (path: string, params: object = {}) => router.navigate(pathWithParams(path, params) as Href),
    setParams(params: object) {
      present.current = { ...present.current, ...params };
      router.setParams(packedParam(present.current));
    },
  };
}

export type SafeRouter = ReturnType<typeof useSafeRouter>;

/**
 * The parameters that the screen was opened with. Any may be missing: a screen can be opened by its path alone.
 * The same object comes back until the route's parameters change.
 */
export function useSafeSearchParams<Params extends object = Record<string, unknown>>(): Partial<Params> {
  const route = JSON.stringify(useLocalSearchParams());
  return readRouteParams(JSON.parse(route) as Record<string, unknown>) as Partial<Params>;
}

/** The way back of a screen that may have been opened by its path: then it leads to `from`, else to the default. */
export function useNetBack(defaultRoute = '/network/profile'): () => void {
  const router = useSafeRouter();
  const { from } = useLocalSearchParams();
  return () => {
    if (canGoBack(router)) router.back();
    else router.replace(backRoute(from, defaultRoute));
  };
}

function canGoBack(router: SafeRouter): boolean {
  try {
    return router.canGoBack();
  } catch {
    return false;
  }
}
