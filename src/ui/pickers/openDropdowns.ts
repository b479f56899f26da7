/** Functions that close the mounted dropdowns, by id; only one dropdown is open at a time. */
const closers = new Map<string, () => void>();
let count = 0;

export function newDropdownId(): string {
  count += 1;
  return `dropdown_${count}`;
}

export function registerDropdown(id: string, close: () => void): () => void {
  closers.set(id, close);
  return () => void closers.delete(id);
}

export function closeOtherDropdowns(id: string): void {
  closers.forEach((close, other) => other !== id && close());
}
