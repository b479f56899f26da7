const MOST_LEVELS = 16;

/** Whether every route can work with a body: nothing in it is nested without end, or cannot be turned into text. */
export function isReadable(value: unknown, levels = MOST_LEVELS): boolean {
  if (typeof value !== 'object' || value === null) return true;
  if (levels === 0 || Object.hasOwn(value, 'toString')) return false;
  return Object.values(value).every((inner) => isReadable(inner, levels - 1));
}
