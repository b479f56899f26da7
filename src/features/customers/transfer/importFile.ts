import {
  type Cell,
  cellDigits,
  decodeUtf8,
  isNonDataRow,
  readSpreadsheet,
  titlesOf,
  titlesRow,
} from '@/core/exchange/spreadsheet';
import { isRecord } from '@/core/lib/json';
import type { ListKind } from '@/records/customers';

import { EXPORTED_TITLES } from './exportSheets';
import {
  type CustomerImportRow,
  type FileKind,
  NO_STATUS,
  normalizeTitle,
  rowReader,
  statusOf,
} from './importRows';

/** Thrown for a file that isn't laid out like the template. The message can be shown to the user. */
export class ImportRefusal extends Error {}

/** Thrown for a list without a column for the customers' names. */
export class MissingNameColumnError extends Error {}

export interface FileRow {
  row: CustomerImportRow;
  /** Text of the status column if it isn't a known status; otherwise empty. */
  unknownStatus: string;
  /** Line number or name by which the user finds the row in the file. */
  label: string;
}

interface FileRows {
  rows: FileRow[];
  listKind: ListKind;
  /** Number of CSV lines that have customer data but no name. */
  unnamedCount: number;
  /** The titles of the columns that are left out. */
  unread: string[];
  /** Names of further sheets that may contain customers. */
  unreadSheets: readonly string[];
}

export function kindOfFile(name: string): FileKind {
  const lower = name.toLowerCase();
  if (lower.endsWith('.csv')) return 'csv';
  return lower.endsWith('.json') ? 'json' : 'workbook';
}

/** Converts a JSON value to a cell. Arrays, such as several account numbers, are joined by commas. */
function cellFromJson(given: unknown): Cell {
  const value = Array.isArray(given) ? given.join(',') : given;
  const isPlain = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
  return isPlain ? { value, text: String(value) } : { value: '', text: '' };
}

interface Line {
  cells: readonly Cell[];
  /** Line number, in a CSV file. */
  label?: string;
}

interface Table {
  titles: readonly string[];
  lines: readonly Line[];
  /** The names of further sheets that hold something. */
  others: readonly string[];
}

function jsonTable(bytes: Uint8Array): Table {
  const parsed: unknown = JSON.parse(decodeUtf8(bytes));
  const list = Array.isArray(parsed) ? parsed : (parsed as { customers?: unknown }).customers;
  const records: unknown[] = Array.isArray(list) ? list : [];
  if (!records.every(isRecord)) throw new ImportRefusal('记录不是对象');
  const titles = [...new Set(records.flatMap(Object.keys))];
  // A backup also holds the unfinished changes of its customers.
  const customers = records.filter(({ draft_of }) => !draft_of);
  return {
    titles,
    lines: customers.map((record) => ({ cells: titles.map((title) => cellFromJson(record[title])) })),
    others: [],
  };
}

async function sheetTable(bytes: Uint8Array, kind: FileKind): Promise<Table> {
  const [sheet, ...others] = await readSpreadsheet(bytes);
  const rows = sheet.rows.filter((cells) => cells.length > 0);
  const titles = titlesOf({ ...sheet, rows });
  const lines = rows.map((cells, at) => ({ cells, label: kind === 'csv' ? `第 ${at + 1} 行` : undefined }));
  // Printed lists have the titles on each page.
  const isOfTitles = ({ cells }: Line) => cells.every((cell, at) => cellDigits(cell) === (titles[at] ?? ''));
  const isHeading = ({ cells }: Line) => cells.some((cell) => cell.isHeading);
  return {
    titles,
    lines: lines.slice(titlesRow(rows) + 1).filter((line) => !isOfTitles(line) && !isHeading(line)),
    others: others.filter((other) => titlesOf(other).length > 0).map(({ name }) => name),
  };
}

/** Throws if no column of the template is found, or none with the customers' names. */
function checkTitles(fields: readonly string[], kind: FileKind): void {
  if (fields.length === 0 && kind !== 'json') throw new ImportRefusal('第一行没有模板中的列名');
  if (!fields.includes('shop_sign_name') && !fields.includes('company_name'))
    throw new MissingNameColumnError();
}

/** Matches a count in the column of names: "2户", "8所". */
const NO_NAME = /^[\d.,]*.?$/;

/**
 * Tells whether a line is a total, heading or remark, judged by its name or, without one, by its first text.
 */
function isNoCustomer(cells: readonly Cell[], name: string): boolean {
  const first = cells.find(({ text }) => text.trim())?.text ?? '';
  return isNonDataRow(NO_NAME.test(name) ? first : name);
}

/** Titles that this app's exports write; the last two come from the CSV export of customers. */
const OWN_TITLES = new Set([...EXPORTED_TITLES, 'ID', '更新时间'].map(normalizeTitle));

/**
 * Tells whether to report an unread column. In JSON, the app's own records have many fields that aren't
 * columns.
 */
const isMissed = (title: string, kind: FileKind): boolean =>
  !OWN_TITLES.has(normalizeTitle(title)) && (kind !== 'json' || /[\u4e00-\u9fa5]/.test(title));

/** Reads the customers in a file. Throws if it isn't a list of customers. */
export async function readImportFile(bytes: Uint8Array, kind: FileKind, operator: string): Promise<FileRows> {
  const { titles, lines, others } = kind === 'json' ? jsonTable(bytes) : await sheetTable(bytes, kind);
  const { fields, unread, listKind, isTitle, read } = rowReader(titles, kind, operator);
  /**
   * Tells whether a line contains titles again: "姓名" and "电话" below a "联系方式" that spans two columns, or those
   * of the next county in another order. Names would then be imported as phone numbers.
   */
  const holdsTitles = (cells: readonly Cell[], name: string): boolean =>
    name
      ? isTitle(name) && cells.map(cellDigits).some((text) => text !== name && isTitle(text))
      : cells.some((cell, at) => !titles[at] && isTitle(cellDigits(cell)));
  if (kind !== 'json' || lines.length > 0) checkTitles(fields, kind);
  if (kind === 'csv' && lines.length === 0) throw new ImportRefusal('CSV 文件没有数据行，请先填写数据后导入');

  const rows: FileRow[] = [];
  let unnamedCount = 0;
  for (const { cells, label } of lines) {
    const row = read(cells);
    // A factory may have a company name but no shop sign.
    const name = String(row?.shop_sign_name || row?.company_name || '');
    if (!row || isNoCustomer(cells, name)) continue;
    if (holdsTitles(cells, name)) throw new ImportRefusal('列名不止一行，请整理为一行');
    // Below an office's list, "备注" or "联系人" may stand in the column of names, with a text beside it.
    if (listKind === 'list' && isTitle(name)) continue;
    if (kind === 'csv' && !name) {
      unnamedCount += 1;
      continue;
    }
    // Spreadsheet programs save numbers of more than eleven digits like this in CSV files. Other files aren't
    // checked: an export may contain such a number from an import before there was this check.
    const shortened =
      kind === 'csv' && Object.values(row).find((value) => /^\d(?:\.\d+)?E\+\d+$/.test(String(value)));
    if (shortened) throw new ImportRefusal(`长号码已变成 ${shortened}，请重新填写并另存为 xlsx`);
    const word = String(row.status);
    const status = statusOf(word, kind);
    rows.push({
      row: { ...row, shop_sign_name: name, status: status ?? NO_STATUS },
      unknownStatus: status ? '' : word,
      label: label ?? (name || '(未命名)'),
    });
  }
  return {
    rows,
    listKind,
    unnamedCount,
    unread: unread.filter((title) => isMissed(title, kind)),
    // In an export, the other sheets are the summary and the leads.
    unreadSheets: listKind === 'export' ? [] : others,
  };
}
