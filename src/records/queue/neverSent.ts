import { type Part, partName } from './saves';

/**
 * Parts that were stored since the start of the app and never sent. Any other part may have arrived, and is
 * looked for on the backend first.
 */
const neverSent = new Set<string>();

export const isNeverSent = (part: Part): boolean => neverSent.has(partName(part));

export function markNeverSent(parts: readonly Part[]): void {
  for (const part of parts) if (!part.sent) neverSent.add(partName(part));
}

/** Returns whether a part has never been sent, and marks it as sent. Call this before sending it. */
export const takeFirstAttempt = (part: Part): boolean => neverSent.delete(partName(part));
