import { startTransition, useEffect, useState } from 'react';

/** More than a screen shows. */
const FIRST = 4;
const MORE = 4;

/**
 * When other rows take the place of those before (`turns` counts it), the first ones are drawn at once and the rest a
 * few at a time: nobody waits for what is out of sight, and no finger for a whole page. `isScrolled`: the screen will
 * begin further down, where it needs them all.
 */
export function useRowsByAndBy<Row>(
  rows: readonly Row[],
  turns: number,
  isScrolled: () => boolean,
): readonly Row[] {
  const [drawn, setDrawn] = useState(() => ({ turns, count: isScrolled() ? Infinity : FIRST }));
  const count = drawn.turns === turns ? drawn.count : FIRST;
  const isWhole = count >= rows.length;
  useEffect(() => {
    if (isWhole) return;
    const next = setTimeout(() => startTransition(() => setDrawn({ turns, count: count + MORE })));
    return () => clearTimeout(next);
  }, [turns, count, isWhole]);
  return isWhole ? rows : rows.slice(0, count);
}
