import { SpreadsheetRefusal } from './refusal';

/** Binary files such as pictures contain a zero byte early on; UTF-8 text doesn't. */
const isBinary = (bytes: Uint8Array) => bytes.subarray(0, 4096).includes(0);
const isUtf16 = ([first, second]: Uint8Array) =>
  (first === 0xff && second === 0xfe) || (first === 0xfe && second === 0xff);

/** Decodes UTF-8 text, without its byte-order mark. Throws for other encodings, to keep out garbled names. */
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
 * Splits CSV text into rows of cells; a blank line gives an empty row. A cell that begins with a double quote
 * may contain line breaks. A quote inside a cell affects only its own line: `5" 管` doesn't swallow other rows.
 */
export function parseCsv(source: string): string[][] {
  const text = source.replaceAll('\r\n', '\n').replace(TEXT_AS_FORMULA, '$1"$2$3"');
  const lines: string[][] = [];
  let cells: string[] = [];
  let cell = '';
  let cellStart = 0;
  /** Start of the characters that haven't been added to `cell` yet. */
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
