const resets = new Set<() => void>();

/** Registers a function that resets a module's memory to the state of a new phone. It runs after each test. */
export function onNewPhone(reset: () => void): void {
  resets.add(reset);
}

export function newPhone(): void {
  for (const reset of resets) reset();
}
