import { mapInPool } from '@/core/lib/async';

/** Enough to use a line on which each takes its time. */
const PAGES_AT_ONCE = 4;

interface Page<Item> {
  items: readonly Item[];
  /** Of all pages. */
  total: number;
}

/**
 * All of a list that the backend answers in pages, what was changed last first. Whatever is changed, made or deleted while
 * they are read, nothing else is missing, and nothing comes twice.
 */
export async function readAllPages<Item extends { id: string }>(
  read: (page: number) => Promise<Page<Item>>,
): Promise<Item[]> {
  const found = new Map<string, Item>();
  const totals: number[] = [];
  const isShort = () => found.size < Math.max(...totals);
  const add = ({ items, total }: Page<Item>) => {
    totals.push(total);
    for (const item of items) if (!found.has(item.id)) found.set(item.id, item);
  };
  add(await read(1));
  if (found.size > 0 && isShort()) {
    const others = Array.from({ length: Math.ceil(totals[0]! / found.size) - 1 }, (_, at) => at + 2);
    // The line has just carried the first: one that is lost need not cost them all.
    const readOthers = () => mapInPool(others, PAGES_AT_ONCE, (page) => read(page).catch(() => read(page)));
    (await readOthers()).forEach(add);
    // What was changed or made meanwhile stands at the front, and has moved others on, perhaps to a new last page.
    for (const page of [1, others.length + 2]) if (isShort()) add(await read(page));
    // What was deleted has moved others up, onto pages that were read before.
    if (isShort() && new Set(totals).size > 1) (await readOthers()).forEach(add);
  }
  return [...found.values()];
}
