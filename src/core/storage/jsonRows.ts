/** Where the text of one row stands in that of its list. */
export type Place = readonly [start: number, end: number];

interface Row {
  row: unknown;
  place?: Place;
}

/**
 * A JSON list with the places of its rows, so that whoever changes one of thousands can write the others as they stand
 * there. A row has none when its text is not as `JSON.stringify` writes it. Fails for text that is no JSON list.
 */
export function parseRows(text: string): Row[] {
  return splitRows(text) ?? foundRows(text);
}

/** Where one record ends and the next begins; also within a record that holds smaller ones, or such a text. */
const BORDER = '},{"';

/** The quick way, for records without a border within; else null. */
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
