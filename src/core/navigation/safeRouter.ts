import {
  type Href,
  useLocalSearchParams,
  useNavigation,
  useNavigationContainerRef,
  useRouter,
} from 'expo-router';
import { CommonActions } from 'expo-router/react-navigation';
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react';

import { backRoute, packedParam, pathWithParams, readRouteParams } from './routeParams';

/** These take the place of all screens: no way back leads to what whoever signed out has left open. */
const SIGN_IN_SCREENS = ['login', 'offline-login', 'network-login'];

/** The router whose `push`, `replace`, `navigate` and `setParams` carry any values to a screen as they are. */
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
 * The parameters that the screen was opened with. Any may be missing: a screen can be opened by its path alone.
 * The same object comes back until the route's parameters change.
 */
export function useSafeSearchParams<Params extends object = Record<string, unknown>>(): Partial<Params> {
  const route = JSON.stringify(useLocalSearchParams());
  // By hand: the router makes a new object at every redraw, and the compiler can't tell that the text outlives it.
  return useMemo(
    () => readRouteParams(JSON.parse(route) as Record<string, unknown>) as Partial<Params>,
    [route],
  );
}

/** For a screen that still holds something when the sign-in takes its place: nobody is asked then. */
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
