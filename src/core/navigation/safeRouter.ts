import {
  type Href,
  useLocalSearchParams,
  useNavigation,
  useNavigationContainerRef,
  useRouter,
} from 'expo-router';
import { CommonActions } from 'expo-router/react-navigation';
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react';

import { backRoute, packedParam, pathWithParams, readRouteParams, SIGN_IN_SCREENS } from './routeParams';

/** Returns the router. Its `push`, `replace`, `navigate` and `setParams` accept any JSON as parameters. */
export function useSafeRouter() {
  const router = useRouter();
  const navigation = useNavigationContainerRef();
  const params = useSafeSearchParams();
  const present = useRef<object>(params);
  useLayoutEffect(() => {
    present.current = params;
  }, [params]);

  return {
    ...router,
    push: (path: string, params: object = {}) => router.push(pathWithParams(path, params) as Href),
    replace(path: string, params: object = {}) {
      const name = path.slice(1);
      const screens = navigation.current?.getRootState()?.routes[0]?.state;
      if (screens?.key && SIGN_IN_SCREENS.includes(name)) {
        const onlyThis = CommonActions.reset({ index: 0, routes: [{ name, params: packedParam(params) }] });
        navigation.current?.dispatch({ ...onlyThis, target: screens.key });
      } else router.replace(pathWithParams(path, params) as Href);
    },
    navigate: (path: string, params: object = {}) => router.navigate(pathWithParams(path, params) as Href),
    setParams(params: object) {
      present.current = { ...present.current, ...params };
      router.setParams(packedParam(present.current));
    },
  };
}

export type SafeRouter = ReturnType<typeof useSafeRouter>;

/**
 * Returns the parameters that the screen was opened with. Any may be missing, since a screen can be opened by
 * its path alone. Returns the same object until they change.
 */
export function useSafeSearchParams<Params extends object = Record<string, unknown>>(): Partial<Params> {
  const route = JSON.stringify(useLocalSearchParams());
  // Memoized by hand: the router returns a new object at each render, and React Compiler can't see it is equal.
  return useMemo(
    () => readRouteParams(JSON.parse(route) as Record<string, unknown>) as Partial<Params>,
    [route],
  );
}

/** Calls `keep` when a sign-in screen replaces this one, to save unfinished input without asking the user. */
export function useSignInTakeover(keep: () => void): void {
  const navigation = useNavigation();
  const keepNow = useEffectEvent(keep);
  useEffect(
    () =>
      navigation.addListener('beforeRemove', ({ data: { action } }) => {
        const { routes = [] } = (action.payload ?? {}) as { routes?: { name: string }[] };
        if (routes.some(({ name }) => SIGN_IN_SCREENS.includes(name))) keepNow();
      }),
    [navigation],
  );
}

/** Returns a function that goes back. Without a previous screen, it opens `from` or the default route. */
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
