import { NavigationContext } from 'expo-router/react-navigation';
import { use, useSyncExternalStore } from 'react';

/** Returns whether the surrounding screen is the visible one; always true outside of screens. */
export function useScreenFocus(): boolean {
  const navigation = use(NavigationContext);
  const subscribe = (changed: () => void) => {
    const removers = (['focus', 'blur'] as const).map((event) => navigation?.addListener(event, changed));
    return () => removers.forEach((remove) => remove?.());
  };
  const isFocused = () => navigation?.isFocused() ?? true;
  return useSyncExternalStore(subscribe, isFocused, isFocused);
}
