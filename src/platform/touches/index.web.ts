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

/** Call this after a long press, so that lifting the finger doesn't press what has moved under it. */
export function dropRestOfTouch(): void {
  addEventListener('click', drop, true);
  addEventListener('pointerdown', () => removeEventListener('click', drop, true), {
    capture: true,
    once: true,
  });
}

/**
 * Serves as the `ref` of a view that may appear under the user's finger. When a touch ends, a browser also
 * sends a click to whatever is there by then. The view ignores clicks until a touch has begun on it, and
 * while it fades out: otherwise a double tap would save twice.
 */
export function ownTouchesOnly(view: View | null): void {
  const element = view as HTMLElement | null;
  element?.addEventListener('pointerdown', remember, true);
  for (const type of ['mousedown', 'mouseup', 'click'] as const)
    element?.addEventListener(type, dropForeign, true);
}
