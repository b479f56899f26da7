import { SpreadsheetRefusal } from './refusal';

/** Pictures and their like have such a byte early on; no text of ours has. */
const isBinary = (bytes: Uint8Array) => bytes.subarray(0, 4096).includes(0);
const isUtf16 = ([first, second]: Uint8Array) =>
  (first === 0xff && second === 0xfe) || (first === 0xfe && second === 0xff);

/** Without the byte-order mark. Refuses what is no UTF-8 text, so that no garbled name gets in. */
export function decodeUtf8(bytes: Uint8Array): string {
  if (isUtf16(bytes)) throw new SpreadsheetRefusal('notUtf8');
  if (isBinary(bytes)) throw new SpreadsheetRefusal('unreadable');
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes).replace(/^\uFEFF/, '');
  } catch (error) {
    throw new SpreadsheetRefusal('notUtf8', error);
  }
}

/** Web systems write ="138…" so that spreadsheet programs leave a number alone, often in every cell. */
const TEXT_AS_FORMULA = /(^|,)(?:="([^"\n]*)"|"=""([^"\n]*)""")(?=,|$)/gm;

/**
 * The lines with their cells; a blank line has none. A cell that begins with a double quote may span lines, which
 * then count as one. A quote further inside a cell reaches to the end of its line at most: `5" 管` costs no other row.
 */
export function parseCsv(source: string): string[][] {
  const text = source.replaceAll('\r\n', '\n').replace(TEXT_AS_FORMULA, '$1"$2$3"');
  const lines: string[][] = [];
  let cells: string[] = [];
  let cell = '';
  let cellStart = 0;
  /** Where the characters begin that are not yet in `cell`. */
  let taken = 0;
  let quoting: 'no' | 'cell' | 'line' = 'no';

  for (let at = 0; at <= text.length; at++) {
    const character = text[at] ?? '\n';
    if (character === '"') {
      const isDoubled = quoting !== 'no' && text[at + 1] === '"';
      cell += text.slice(taken, isDoubled ? ++at : at);
      taken = at + 1;
      if (!isDoubled) quoting = quoting !== 'no' ? 'no' : at === cellStart ? 'cell' : 'line';
    } else if (character === '\n' ? quoting !== 'cell' : character === ',' && quoting === 'no') {
      cells.push(cell + text.slice(taken, at));
      cell = '';
      cellStart = taken = at + 1;
      if (character === ',') continue;
      lines.push(cells.length === 1 && !cells[0]!.trim() ? [] : cells);
      cells = [];
      quoting = 'no';
    }
  }
  if (quoting !== 'no') throw new SpreadsheetRefusal('unreadable');
  return lines;
}
