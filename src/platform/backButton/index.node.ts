import { createBackHandlers, type BackHandler, type BackLayer } from './backHandlers';

const handlers = createBackHandlers();

export function onBackButton(handler: BackHandler, layer?: BackLayer): () => void {
  return handlers.add(handler, layer);
}

/** Presses the back button; false when nobody took it. */
export const pressBackButton = handlers.press;
