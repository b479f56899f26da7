import { registerDevice } from '../web/device.web';
import type { KeyboardListener, KeyboardState } from './types';

/** Minimum height of a keyboard. Anything lower is the browser's own toolbar. */
const LEAST_HEIGHT = 120;

const listeners = new Set<KeyboardListener>();
let simulated: HTMLElement | null = null;
let state: KeyboardState = { visible: false, height: 0 };

export const keyboardState = (): KeyboardState => state;

export function onKeyboard(listener: KeyboardListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Removes the focus from the text field, which closes the keyboard. */
export function dismissKeyboard(): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) focused.blur();
  hide();
}

function coveredHeight(): number {
  if (simulated) return simulated.offsetHeight;
  const viewport = window.visualViewport;
  if (!viewport || viewport.scale > 1) return 0;
  const covered = window.innerHeight - viewport.height;
  return covered < LEAST_HEIGHT ? 0 : covered;
}

function update(): void {
  const height = coveredHeight();
  if (height === state.height) return;
  state = { visible: height > 0, height };
  listeners.forEach((listener) => listener(state));
}

/**
 * Draws a grey block where a phone has its keyboard, so that what lies beneath can neither be seen nor
 * pressed.
 */
function show(height = 300): void {
  simulated ??= document.body.appendChild(document.createElement('div'));
  simulated.style.cssText = `position:fixed;inset:auto 0 0 0;height:${height}px;background:#CBD5E1;z-index:9999`;
  // Pressing a key does not take the focus out of the field.
  simulated.onmousedown = (event) => event.preventDefault();
  update();
}

function hide(): void {
  simulated?.remove();
  simulated = null;
  update();
}

if (typeof window !== 'undefined') {
  window.visualViewport?.addEventListener('resize', update);
  registerDevice('keyboard', { show, hide });
}
