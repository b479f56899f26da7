import { startTransition, useEffect, useState } from 'react';

/** More rows than fit on a screen. */
const FIRST = 4;
const MORE = 4;

/**
 * Returns the first rows at once and adds the rest in small batches, so that a new set of rows appears quickly
 * and touches aren't delayed. Increase `version` whenever the rows are replaced. `isScrolled` tells whether the
 * screen opens scrolled down, which needs all rows at once.
 */
export function useGradualRows<Row>(
  rows: readonly Row[],
  version: number,
  isScrolled: () => boolean,
): readonly Row[] {
  const [drawn, setDrawn] = useState(() => ({ version, count: isScrolled() ? Infinity : FIRST }));
  const count = drawn.version === version ? drawn.count : FIRST;
  const isWhole = count >= rows.length;
  useEffect(() => {
    if (isWhole) return;
    const next = setTimeout(() => startTransition(() => setDrawn({ version, count: count + MORE })));
    return () => clearTimeout(next);
  }, [version, count, isWhole]);
  return isWhole ? rows : rows.slice(0, count);
}
