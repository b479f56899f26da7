import { router } from 'expo-router';
import { createBackHandlers, type BackHandler, type BackLayer } from './backHandlers';

const handlers = createBackHandlers();

/**
 * Lets Escape act as the back button: for the app's handlers, else for a focused text field, else the screen.
 */
function pressed(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return;
  event.preventDefault();
  if (handlers.press()) return;
  const focused = document.activeElement;
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) focused.blur();
  else if (router.canGoBack()) router.back();
}

// Listens in the capture phase, because text fields don't pass on their key events.
if (typeof document !== 'undefined') document.addEventListener('keydown', pressed, { capture: true });

export function onBackButton(handler: BackHandler, layer?: BackLayer): () => void {
  return handlers.add(handler, layer);
}
