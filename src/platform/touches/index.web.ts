import type { View } from 'react-native';

const touched = new WeakSet<EventTarget>();

function remember({ currentTarget }: Event): void {
  if (currentTarget) touched.add(currentTarget);
}

function drop(event: MouseEvent): void {
  const isFromKeyboard = event.detail === 0;
  if (isFromKeyboard) return;
  event.preventDefault();
  event.stopPropagation();
}

function dropForeign(event: MouseEvent): void {
  const view = event.currentTarget as HTMLElement;
  const isFadingOut = view.ariaHidden === 'true';
  if (isFadingOut || !touched.has(view)) drop(event);
}

/** After a long press: what it has moved under the finger is not pressed when the finger lifts. */
export function dropRestOfTouch(): void {
  addEventListener('click', drop, true);
  addEventListener('pointerdown', () => removeEventListener('click', drop, true), {
    capture: true,
    once: true,
  });
}

/**
 * The `ref` of a view that may appear under a finger. A browser repeats a touch as a click on whatever lies there once
 * it has ended; the view takes none before a touch has begun on it. Nor while it fades out: a double tap would save twice.
 */
export function ownTouchesOnly(view: View | null): void {
  const element = view as HTMLElement | null;
  element?.addEventListener('pointerdown', remember, true);
  for (const type of ['mousedown', 'mouseup', 'click'] as const)
    element?.addEventListener(type, dropForeign, true);
}
