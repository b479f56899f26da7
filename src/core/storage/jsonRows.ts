/** Position of a row's text within the text of its list. */
export type Place = readonly [start: number, end: number];

interface Row {
  row: unknown;
  place?: Place;
}

/**
 * Parses a JSON list and returns its rows with their positions in the text, so that a change of one row can
 * copy thousands of others as they are. A row has no position if its text isn't what `JSON.stringify` would
 * write. Throws if the text isn't a JSON list.
 */
export function parseRows(text: string): Row[] {
  return splitRows(text) ?? foundRows(text);
}

/** Separates two records, but may also occur within one: in a nested list, or in a string. */
const BORDER = '},{"';

/** Fast path for records that don't contain the separator; returns null for others. */
function splitRows(text: string): Row[] | null {
  if (!text.startsWith('[{') || !text.endsWith('}]')) return null;
  const rows: Row[] = [];
  const listEnd = text.length - 1;
  for (let start = 1; start < listEnd;) {
    const border = text.indexOf(BORDER, start);
    const end = border < 0 ? listEnd : border + 1;
    try {
      rows.push({ row: JSON.parse(text.slice(start, end)), place: [start, end] });
    } catch {
      return null;
    }
    start = end + 1;
  }
  return rows;
}

function foundRows(text: string): Row[] {
  const list: unknown = JSON.parse(text);
  if (!Array.isArray(list)) throw new SyntaxError('no list');
  let start = 1;
  return list.map((row: unknown) => {
    const rowText = JSON.stringify(row);
    if (!text.startsWith(rowText, start)) return { row };
    const place: Place = [start, start + rowText.length];
    start = place[1] + 1;
    return { row, place };
  });
}
