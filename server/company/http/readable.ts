const MOST_LEVELS = 16;

/** Returns whether a body is safe to process: not nested too deeply, and convertible to text. */
export function isReadable(value: unknown, levels = MOST_LEVELS): boolean {
  if (typeof value !== 'object' || value === null) return true;
  if (levels === 0 || Object.hasOwn(value, 'toString')) return false;
  return Object.values(value).every((inner) => isReadable(inner, levels - 1));
}
