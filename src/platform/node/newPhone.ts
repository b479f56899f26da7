const resets = new Set<() => void>();

/** A module that keeps something in memory says here how it is when the phone is new. */
export function onNewPhone(reset: () => void): void {
  resets.add(reset);
}

export function newPhone(): void {
  for (const reset of resets) reset();
}
