import { BackHandler as SystemBackHandler, type NativeEventSubscription } from 'react-native';
import { createBackHandlers, type BackHandler, type BackLayer } from './backHandlers';

const handlers = createBackHandlers();
let subscription: NativeEventSubscription | null = null;

/**
 * Hears the back button until the answered function is called. The system asks its latest listener
 * first, so ours is renewed with every handler to stay in front of the navigator's.
 */
export function onBackButton(handler: BackHandler, layer?: BackLayer): () => void {
  const remove = handlers.add(handler, layer);
  subscription?.remove();
  subscription = SystemBackHandler.addEventListener('hardwareBackPress', handlers.press);
  return remove;
}
