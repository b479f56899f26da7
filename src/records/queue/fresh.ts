import { type Part, partName } from './saves';

/** Parts that this run of the app has stored and never sent. Any other may have arrived, and is looked for first. */
const fresh = new Set<string>();

export const isFresh = (part: Part): boolean => fresh.has(partName(part));

export function noteFresh(parts: readonly Part[]): void {
  for (const part of parts) if (!part.sent) fresh.add(partName(part));
}

/** To be asked before a part is sent. */
export const takeFresh = (part: Part): boolean => fresh.delete(partName(part));
