/** Layers that can lie over one another; the topmost handles the back button first. */
const LAYERS = ['screen', 'sheet', 'dialog', 'update', 'lock'] as const;

export type BackLayer = (typeof LAYERS)[number];

/** Returns true if it has handled the press. */
export type BackHandler = () => boolean;

/** Calls the handlers of the topmost layer first and, within a layer, the newest first. */
export function createBackHandlers() {
  let entries: { handler: BackHandler; layer: number }[] = [];
  return {
    add(handler: BackHandler, layer: BackLayer = 'screen'): () => void {
      const entry = { handler, layer: LAYERS.indexOf(layer) };
      entries = [entry, ...entries].sort((one, other) => other.layer - one.layer);
      return () => {
        entries = entries.filter((other) => other !== entry);
      };
    },
    press: (): boolean => entries.some((entry) => entry.handler()),
  };
}
