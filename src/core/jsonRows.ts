/** Where the text of one row stands in that of its list. */
export type Place = readonly [start: number, end: number];

/**
 * A JSON list with the places of its rows, so that whoever changes one of thousands can write the others as they stand
 * there. A row has none when the text is not written as `JSON.stringify` writes lists of records. Fails for text that
 * is no JSON list.
 */
export function parseRows(text: string): { row: unknown; place?: Place }[] {
  const found = placedRows(text);
  if (found) return found;
  const list: unknown = JSON.parse(text);
  if (!Array.isArray(list)) throw new SyntaxError('no list');
  return list.map((row: unknown) => ({ row }));
}

/** Where one record ends and the next begins. */
const BORDER = '},{"';

function placedRows(text: string): { row: unknown; place: Place }[] | null {
  if (!text.startsWith('[{') || !text.endsWith('}]')) return null;
  const rows: { row: unknown; place: Place }[] = [];
  const listEnd = text.length - 1;
  for (let start = 1, from = start; start < listEnd;) {
    const border = text.indexOf(BORDER, from);
    const end = border < 0 ? listEnd : border + 1;
    try {
      rows.push({ row: JSON.parse(text.slice(start, end)), place: [start, end] });
      start = end + 1;
    } catch {
      // Then it was a border within the record: between smaller ones, or at the end of a text.
      if (border < 0) return null;
    }
    from = end;
  }
  return rows;
}
