/**
 * Number of characters that a statement may return or take. They are all in the phone's memory at once, two
 * bytes each, and the app has only 128 to 256 MB. So the limit applies to the size, not to the number of rows.
 */
export const LETTERS_AT_ONCE = 4_000_000;

/** Splits the items into consecutive groups within the limit. A single item may exceed it. */
export function splitBySize<Item>(
  items: readonly Item[],
  lettersOf: (item: Item) => number,
  mostItems = Infinity,
): Item[][] {
  const pieces: Item[][] = [];
  let piece: Item[] = [];
  let letters = 0;
  for (const item of items) {
    const own = lettersOf(item);
    if (piece.length > 0 && (piece.length >= mostItems || letters + own > LETTERS_AT_ONCE)) {
      pieces.push(piece);
      piece = [];
      letters = 0;
    }
    piece.push(item);
    letters += own;
  }
  return piece.length > 0 ? [...pieces, piece] : pieces;
}
