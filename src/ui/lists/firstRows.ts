/** More rows than a list that is scrolled to its top has drawn. */
const DRAWN = 60;

/** Returns the rows up to where more than `most` are new, or `rows` itself if there aren't that many. */
export function firstRowsOf<Row>(
  rows: readonly Row[],
  before: readonly Row[],
  keyOf: (row: Row, index: number) => string,
  most: number,
): readonly Row[] {
  if (rows === before || before.length === 0) return rows;
  const known = new Set(before.slice(0, DRAWN).map(keyOf));
  let fresh = 0;
  const end = rows.slice(0, DRAWN).findIndex((row, index) => !known.has(keyOf(row, index)) && ++fresh > most);
  return end < 0 ? rows : rows.slice(0, end);
}
