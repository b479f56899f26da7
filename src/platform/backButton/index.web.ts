import { router } from 'expo-router';
import { createBackHandlers, type BackHandler, type BackLayer } from './backHandlers';

const handlers = createBackHandlers();

/** Escape is the browser's back button: the app's handlers first, then the field being typed in, then the screen. */
function pressed(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return;
  event.preventDefault();
  if (handlers.press()) return;
  const focused = document.activeElement;
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) focused.blur();
  else if (router.canGoBack()) router.back();
}

// Text fields keep their keys to themselves: heard on the way down.
if (typeof document !== 'undefined') document.addEventListener('keydown', pressed, { capture: true });

export function onBackButton(handler: BackHandler, layer?: BackLayer): () => void {
  return handlers.add(handler, layer);
}
