/**
 * What a statement answers, and what it is given, stands in the phone's memory all at once, two bytes a letter, in an app
 * that has 128 to 256 MB. So it is bounded by its size, however many rows that are.
 */
export const LETTERS_AT_ONCE = 4_000_000;

/** Neighbours together as far as the bound allows; one of them alone may be longer. */
export function inPieces<Item>(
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
