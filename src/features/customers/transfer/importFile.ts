import {
  type Cell,
  decodeUtf8,
  readSpreadsheet,
  recordOf,
  recordsOf,
  type SheetRecord,
  titlesOf,
} from '@/core/exchange/spreadsheet';
import { isRecord } from '@/core/lib/json';
import type { Fields } from '@/records/base/fields';

import {
  type CustomerImportRow,
  fieldsUnder,
  type FileKind,
  NO_STATUS,
  rowMaker,
  statusOf,
  unreadTitles,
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

export interface FileRows {
  rows: FileRow[];
  /** Of a spreadsheet: the columns that are left out. */
  unread: string[];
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

function jsonRecords(bytes: Uint8Array): Fields[] {
  const parsed: unknown = JSON.parse(decodeUtf8(bytes));
  const list = Array.isArray(parsed) ? parsed : (parsed as { customers?: unknown }).customers;
  const records: unknown[] = Array.isArray(list) ? list : [];
  if (!records.every(isRecord)) throw new ImportRefusal('记录不是对象');
  return records;
}

/** The field by which the list names its customers: the shop's name, else the registered one. */
function nameFieldOf(titles: readonly string[], kind: FileKind): string {
  const fields = fieldsUnder(titles, kind);
  if (fields.length === 0 && kind !== 'json') throw new ImportRefusal('第一行没有模板中的列名');
  const name = ['shop_sign_name', 'company_name'].find((field) => fields.includes(field));
  if (!name) throw new NamelessList();
  return name;
}

/** The customers of a file; fails as a whole when it is no such file. */
export async function readImportFile(bytes: Uint8Array, kind: FileKind, operator: string): Promise<FileRows> {
  const readRow = rowMaker(kind, operator);
  const named = (record: SheetRecord): FileRow => {
    const given = readRow(record);
    // A factory may have no sign over its door.
    const row: CustomerImportRow = {
      ...given,
      shop_sign_name: given.shop_sign_name || given.company_name || '',
    };
    const word = String(row.status);
    const status = statusOf(word, kind);
    return {
      row: { ...row, status: status ?? NO_STATUS },
      unknownStatus: status ? '' : word,
      label: String(row.shop_sign_name || '(未命名)'),
    };
  };
  if (kind === 'json') {
    const records = jsonRecords(bytes);
    if (records.length > 0) nameFieldOf([...new Set(records.flatMap((record) => Object.keys(record)))], kind);
    const rows = records.map((record) =>
      named(recordOf(Object.keys(record), Object.values(record).map(cellFromJson))),
    );
    return { rows, unread: [] };
  }

  const [sheet] = await readSpreadsheet(bytes);
  const titles = titlesOf(sheet);
  const nameField = nameFieldOf(titles, kind);
  const unread = unreadTitles(titles, kind);
  if (kind === 'workbook') return { rows: recordsOf(sheet).map(named), unread };

  const lines = sheet.rows.filter((cells) => cells.length > 0);
  const header = lines.findIndex((cells) => cells.some(({ text }) => text.trim()));
  if (header === lines.length - 1) throw new ImportRefusal('CSV 文件没有数据行，请先填写数据后导入');
  const rows = lines
    .map((cells, index) => ({ ...named(recordOf(titles, cells)), label: `第 ${index + 1} 行` }))
    .filter(({ row }, index) => index > header && row[nameField]);
  return { rows, unread };
}
