import {
  type Cell,
  cellDigits,
  decodeUtf8,
  isAside,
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
  plainTitle,
  rowReader,
  statusOf,
} from './importRows';

/** A file that holds no customers in the form of the template. The message is fit for the user. */
export class ImportRefusal extends Error {}

/** A list that does not say what its customers are called. */
export class NamelessList extends Error {}

export interface FileRow {
  row: CustomerImportRow;
  /** The word that stood in place of a status; empty when that is known. */
  unknownStatus: string;
  /** By which the user finds it in the file. */
  label: string;
}

interface FileRows {
  rows: FileRow[];
  listKind: ListKind;
  /** Lines of a CSV that tell of a customer, but not its name. */
  unnamedCount: number;
  /** The titles of the columns that are left out. */
  unread: string[];
  /** The names of the sheets beside the first, where they may hold customers, too. */
  unreadSheets: readonly string[];
}

export function kindOfFile(name: string): FileKind {
  const lower = name.toLowerCase();
  if (lower.endsWith('.csv')) return 'csv';
  return lower.endsWith('.json') ? 'json' : 'workbook';
}

/** A list, such as several account numbers, reads as its texts with commas between. */
function cellFromJson(given: unknown): Cell {
  const value = Array.isArray(given) ? given.join(',') : given;
  const isPlain = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
  return isPlain ? { value, text: String(value) } : { value: '', text: '' };
}

interface Line {
  cells: readonly Cell[];
  /** Its number in a CSV, where a line is known by that. */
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

/** A list must say what its customers are called. */
function checkTitles(fields: readonly string[], kind: FileKind): void {
  if (fields.length === 0 && kind !== 'json') throw new ImportRefusal('第一行没有模板中的列名');
  if (!fields.includes('shop_sign_name') && !fields.includes('company_name')) throw new NamelessList();
}

/** Under the names it may count them: "2户", "8所" */
const NO_NAME = /^[\d.,]*.?$/;

/** The word stands in place of the name, or begins a line that has none. */
function isNoCustomer(cells: readonly Cell[], name: string): boolean {
  const first = cells.find(({ text }) => text.trim())?.text ?? '';
  return isAside(NO_NAME.test(name) ? first : name);
}

/** The last two stand in the table that is made of a backup's customers. */
const OWN_TITLES = new Set([...EXPORTED_TITLES, 'ID', '更新时间'].map(plainTitle));

/** Records of the app, in JSON, hold much that is nobody's column. */
const isMissed = (title: string, kind: FileKind): boolean =>
  !OWN_TITLES.has(plainTitle(title)) && (kind !== 'json' || /[\u4e00-\u9fa5]/.test(title));

/** The customers of a file; fails as a whole when it is no such file. */
export async function readImportFile(bytes: Uint8Array, kind: FileKind, operator: string): Promise<FileRows> {
  const { titles, lines, others } = kind === 'json' ? jsonTable(bytes) : await sheetTable(bytes, kind);
  const { fields, unread, listKind, isTitle, read } = rowReader(titles, kind, operator);
  /**
   * Below "联系方式", which is over two columns, may stand "姓名" and "电话", and for the next county the titles in another
   * order: contacts would come in as telephone numbers.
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
    // A factory may have no sign over its door.
    const name = String(row?.shop_sign_name || row?.company_name || '');
    if (!row || isNoCustomer(cells, name)) continue;
    if (holdsTitles(cells, name)) throw new ImportRefusal('列名不止一行，请整理为一行');
    if (kind === 'csv' && !name) {
      unnamedCount += 1;
      continue;
    }
    // Numbers of more than eleven digits look like this in a CSV that a spreadsheet program has saved. An export may hold
    // one that came in before this was noticed.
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
    // An export has its figures and the leads there.
    unreadSheets: listKind === 'export' ? [] : others,
  };
}
