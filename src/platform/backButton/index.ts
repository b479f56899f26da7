import { BackHandler as SystemBackHandler, type NativeEventSubscription } from 'react-native';
import { createBackHandlers, type BackHandler, type BackLayer } from './backHandlers';

const handlers = createBackHandlers();
let subscription: NativeEventSubscription | null = null;

/**
 * Handles the back button until the returned function is called. The system calls its newest listener first, so
 * ours is registered again with each handler, to stay ahead of the navigator's.
 */
export function onBackButton(handler: BackHandler, layer?: BackLayer): () => void {
  const remove = handlers.add(handler, layer);
  subscription?.remove();
  subscription = SystemBackHandler.addEventListener('hardwareBackPress', handlers.press);
  return remove;
}
