import type { CellObject } from '@e965/xlsx';

import { loadLibrary } from './library';

export const XLSX_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

/** Numbers stay numbers and strings stay text, even "007" and "=1+1". Missing values give empty cells. */
export type WrittenValue = string | number | boolean | null | undefined;

export type NewSheet = {
  name: string;
  /** Column widths in characters. */
  widths?: readonly number[];
} & (
  | { rows: readonly (readonly WrittenValue[])[] }
  /** The titles are the keys in the order in which they first appear; a record without any is an empty row. */
  | { records: readonly Readonly<Record<string, WrittenValue>>[] }
);

const NUMBER = /^-?(\d{1,15}(\.\d*)?|\.\d+)$/;
const WITH_SEPARATORS = /^-?[1-9]\d{0,2}([,，]\d{3})+(\.\d+)?$/;

/** Converts an amount or price stored as text to a number: spreadsheet sums ignore text. "约20万" stays text. */
export function amountCell(value: unknown): string | number {
  if (typeof value === 'number') return value;
  const text = String(value ?? '').trim();
  const digits = WITH_SEPARATORS.test(text) ? text.replace(/[,，]/g, '') : text;
  return NUMBER.test(digits) ? Number(digits) : text;
}

/** Maximum text length of a cell in the xlsx format. */
const LONGEST_TEXT = 32_767;

function cellOf(value: WrittenValue): CellObject | undefined {
  if (value == null || value === '') return undefined;
  if (typeof value === 'number') return Number.isFinite(value) ? { t: 'n', v: value } : undefined;
  return typeof value === 'boolean' ? { t: 'b', v: value } : { t: 's', v: value.slice(0, LONGEST_TEXT) };
}

function rowsOf(sheet: NewSheet): readonly (readonly WrittenValue[])[] {
  if ('rows' in sheet) return sheet.rows;
  const titles = [...new Set(sheet.records.flatMap(Object.keys))];
  return [titles, ...sheet.records.map((record) => titles.map((title) => record[title]))];
}

/** Returns the bytes of an xlsx file with these sheets. */
export async function writeSpreadsheet(sheets: readonly NewSheet[]): Promise<Uint8Array> {
  const { utils, write } = await loadLibrary();
  const book = utils.book_new();
  for (const sheet of sheets) {
    const rows = rowsOf(sheet);
    const columns = rows.reduce((most, row) => Math.max(most, row.length), 1);
    const end = { r: Math.max(0, rows.length - 1), c: columns - 1 };
    const content = {
      '!data': rows.map((row) => row.map(cellOf)) as CellObject[][],
      '!ref': utils.encode_range({ r: 0, c: 0 }, end),
      '!cols': sheet.widths?.map((wch) => ({ wch })),
    };
    utils.book_append_sheet(book, content, sheet.name);
  }
  const file = write(book, {
    type: 'buffer',
    bookType: 'xlsx',
    bookSST: true,
    compression: true,
  }) as Uint8Array;
  return new Uint8Array(file);
}
