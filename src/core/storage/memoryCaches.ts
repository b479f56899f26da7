/**
 * Functions that clear cached answers and stored lists. Every module that caches such data registers one. They
 * run at sign-out, when a session ends, when the edition changes and when local data is wiped.
 */
const resets = new Set<() => void>();

export function registerMemoryCache(reset: () => void): void {
  resets.add(reset);
}

export function resetMemoryCaches(): void {
  for (const reset of resets) reset();
}
