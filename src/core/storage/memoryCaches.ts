/**
 * Whoever keeps answers or stored lists in memory registers here how to forget them. They are forgotten at
 * sign-out, when a session ends and when local data is wiped.
 */
const resets = new Set<() => void>();

export function registerMemoryCache(reset: () => void): void {
  resets.add(reset);
}

export function resetMemoryCaches(): void {
  for (const reset of resets) reset();
}
