import type { CellObject, WorkBook } from '@e965/xlsx';

import { twoDigits } from '@/core/lib/dateKeys';

import { type Cell, cellDigits, digitsOf, EMPTY_CELL, isFilled } from './cells';
import { decodeUtf8, parseCsv } from './csv';
import { applyMerges, titlesRow } from './layout';
import { type Library, loadLibrary } from './library';
import { SpreadsheetRefusal } from './refusal';

export interface Sheet {
  name: string;
  /** Rows, beginning in the sheet's top left corner. Each ends with its last cell; a blank row is empty. */
  rows: Cell[][];
}

/** The filled cells of a row, by column title. */
export type SheetRecord = Readonly<Record<string, Cell | undefined>>;

const ZIP = [0x50, 0x4b, 0x03, 0x04];
const COMPOUND_FILE = [0xd0, 0xcf, 0x11, 0xe0];
const PDF = [0x25, 0x50, 0x44, 0x46];

/**
 * Reads the visible sheets of an xlsx, xls or UTF-8 CSV file, at least one. The content tells the type, not the
 * name. Throws a `SpreadsheetRefusal`. Any text can be read as CSV, so the caller has to check the titles.
 */
export async function readSpreadsheet(bytes: Uint8Array): Promise<[Sheet, ...Sheet[]]> {
  const beginsWith = (mark: number[]) => mark.every((byte, at) => bytes[at] === byte);
  if (beginsWith(ZIP) || beginsWith(COMPOUND_FILE)) return readWorkbook(bytes);
  const text = beginsWith(PDF) ? '' : decodeUtf8(bytes);
  if (!text.trim()) throw new SpreadsheetRefusal('unreadable');
  // What web systems hand out as ".xls" is often a table in HTML or XML.
  if (/^\s*</.test(text)) return readWorkbook(text);
  const rows = parseCsv(text).map((line) =>
    line.map(withoutApostrophe).map((value) => ({ value, text: value })),
  );
  return [{ name: 'Sheet1', rows }];
}

/**
 * Removes the apostrophe that web systems put before a number ('138…) to keep spreadsheet programs from
 * reformatting it. In a shorter text it is part of the text.
 */
const withoutApostrophe = (cell: string): string => cell.replace(/^'([\dA-Z\s+,/-]{5,})$/, '$1');

/** Returns the trimmed column titles. */
export const titlesOf = ({ rows }: Sheet): string[] => rows[titlesRow(rows)]?.map(cellDigits) ?? [];

/** Returns the filled cells of a row by title. If two have the same title, the first one counts. */
export function recordOf(titles: readonly string[], row: readonly Cell[]): SheetRecord {
  const record = Object.create(null) as Record<string, Cell>;
  row.forEach((cell, column) => {
    const title = titles[column];
    if (title && isFilled(cell)) record[title] ??= cell;
  });
  return record;
}

/** Returns a record for each row below the titles that isn't empty. */
export function recordsOf(sheet: Sheet): SheetRecord[] {
  const titles = titlesOf(sheet);
  const rows = sheet.rows.slice(titlesRow(sheet.rows) + 1).filter((row) => row.some(isFilled));
  return rows.map((row) => recordOf(titles, row));
}

async function readWorkbook(content: Uint8Array | string): Promise<[Sheet, ...Sheet[]]> {
  const library = await loadLibrary();
  try {
    const book = library.read(content, {
      type: typeof content === 'string' ? 'string' : 'array',
      dense: true,
      raw: true,
      cellNF: true,
      cellHTML: false,
      cellFormula: false,
      dateNF: 'yyyy-mm-dd',
    });
    const isShown = (_: string, at: number) => !book.Workbook?.Sheets?.[at]?.Hidden;
    const [first, ...others] = book.SheetNames.filter(isShown).map((name) => sheetOf(library, book, name));
    if (!first) throw new Error('No sheet');
    return [first, ...others];
  } catch (error) {
    throw new SpreadsheetRefusal('unreadable', error);
  }
}

function sheetOf(library: Library, book: WorkBook, name: string): Sheet {
  const sheet = book.Sheets[name];
  if (!sheet) throw new Error(`The sheet ${name} is damaged`);
  const read = cellReader(library, book);
  const data = (sheet['!data'] ?? []) as (CellObject | undefined)[][];
  const rows = Array.from(data, (row) => Array.from(row ?? [], read));
  applyMerges(rows, sheet['!merges'] ?? []);
  return { name, rows };
}

interface DateParts {
  y: number;
  m: number;
  d: number;
  H: number;
  M: number;
}

function cellReader({ SSF }: Library, book: WorkBook): (cell: CellObject | undefined) => Cell {
  const formats = SSF as {
    is_date(format: string): boolean;
    parse_date_code(days: number, options: { date1904?: boolean }): DateParts | null;
  };
  const calendar = { date1904: book.Workbook?.WBProps?.date1904 };

  // Chinese programs store the format "2026年3月31日" only as a number. The library then gives no format, but
  // shows the value as a date.
  const isDate = ({ z: format, w: shown = '' }: CellObject) =>
    format ? formats.is_date(String(format)) : /^\d+[-/:]\d+[-/:]\d+$/.test(shown);

  const fromNumber = (value: number, cell: CellObject): Cell => {
    const shown = cell.w;
    const parts = isDate(cell) && formats.parse_date_code(value, calendar);
    if (!parts) return { value, text: !shown || /E[+-]\d/.test(shown) ? digitsOf(value) : shown };
    const day = value < 1 ? '' : `${parts.y}-${twoDigits(parts.m)}-${twoDigits(parts.d)}`;
    return { value: { day, time: `${twoDigits(parts.H)}:${twoDigits(parts.M)}` }, text: shown ?? day };
  };

  return (cell) => {
    if (cell?.v == null || cell.t === 'e') return EMPTY_CELL;
    const value = cell.v;
    if (typeof value === 'number') return fromNumber(value, cell);
    const text = String(value);
    return { value: typeof value === 'boolean' ? value : text, text };
  };
}
