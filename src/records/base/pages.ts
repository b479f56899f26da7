import { mapInPool } from '@/core/lib/async';

/** Number of parallel requests, to make good use of a slow connection. */
const PAGES_AT_ONCE = 4;

interface Page<Item> {
  items: readonly Item[];
  /** Number of items on all pages. */
  total: number;
}

/**
 * Reads all pages of a list. Records that are created or deleted in the meantime cause neither gaps nor
 * duplicates, nor do changed ones if the backend sorts by last change, newest first.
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
    // The first page has just been loaded, so the connection works: retry a failed page instead of failing as a
    // whole.
    const readOthers = () => mapInPool(others, PAGES_AT_ONCE, (page) => read(page).catch(() => read(page)));
    (await readOthers()).forEach(add);
    // Records that were changed or created in the meantime are now on the first page. They have moved others
    // back, perhaps onto a new last page.
    for (const page of [1, others.length + 2]) if (isShort()) add(await read(page));
    // Deleted records have moved others forward, onto pages that had already been read.
    if (isShort() && new Set(totals).size > 1) (await readOthers()).forEach(add);
  }
  return [...found.values()];
}
