import { type Part, partName } from './saves';

/**
 * Parts that were stored since the start of the app and never sent. Any other part may have arrived, and is
 * looked for on the backend first.
 */
const fresh = new Set<string>();

export const isFresh = (part: Part): boolean => fresh.has(partName(part));

export function noteFresh(parts: readonly Part[]): void {
  for (const part of parts) if (!part.sent) fresh.add(partName(part));
}

/** Tells whether a part has never been sent, and marks it as sent. Call this before sending it. */
export const takeFresh = (part: Part): boolean => fresh.delete(partName(part));
