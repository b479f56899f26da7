import { createBackHandlers, type BackHandler, type BackLayer } from './backHandlers';

const handlers = createBackHandlers();

export function onBackButton(handler: BackHandler, layer?: BackLayer): () => void {
  return handlers.add(handler, layer);
}
