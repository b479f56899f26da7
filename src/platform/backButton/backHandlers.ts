/** What may lie over one another; the uppermost hears the back button first. */
const LAYERS = ['screen', 'sheet', 'dialog', 'update', 'lock'] as const;

export type BackLayer = (typeof LAYERS)[number];

/** Answers true when it has dealt with the press. */
export type BackHandler = () => boolean;

/** Asks the handlers of the uppermost layer first and, within a layer, the latest first. */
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
