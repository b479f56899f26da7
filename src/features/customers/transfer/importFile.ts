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

import {
  type CustomerImportRow,
  type FileKind,
  isTemplateTitle,
  NO_STATUS,
  rowMaker,
  statusOf,
} from './importRows';

/** A file that holds no customers in the form of the template. The message is fit for the user. */
export class ImportRefusal extends Error {}

export interface FileRow {
  row: CustomerImportRow;
  /** The word that stood in place of a status; empty when that is known. */
  unknownStatus: string;
  /** By which the user finds it in the file. */
  label: string;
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

function jsonRecords(bytes: Uint8Array): SheetRecord[] {
  const parsed: unknown = JSON.parse(decodeUtf8(bytes));
  const list = Array.isArray(parsed) ? parsed : (parsed as { customers?: unknown }).customers;
  return (Array.isArray(list) ? list : []).map((record: unknown) => {
    if (!isRecord(record)) throw new ImportRefusal('记录不是对象');
    return recordOf(Object.keys(record), Object.values(record).map(cellFromJson));
  });
}

/** The customers of a file; fails as a whole when it is no such file. */
export async function readImportFile(
  bytes: Uint8Array,
  kind: FileKind,
  operator: string,
): Promise<FileRow[]> {
  const readRow = rowMaker(kind, operator);
  const named = (record: SheetRecord): FileRow => {
    const row = readRow(record);
    const word = String(row.status);
    const status = statusOf(word, kind);
    return {
      row: { ...row, status: status ?? NO_STATUS },
      unknownStatus: status ? '' : word,
      label: String(row.shop_sign_name || '(未命名)'),
    };
  };
  if (kind === 'json') return jsonRecords(bytes).map(named);

  const [sheet] = await readSpreadsheet(bytes);
  const titles = titlesOf(sheet);
  if (!titles.some(isTemplateTitle)) throw new ImportRefusal('第一行没有模板中的列名');
  if (kind === 'workbook') return recordsOf(sheet).map(named);

  const lines = sheet.rows.filter((cells) => cells.length > 0);
  const header = lines.findIndex((cells) => cells.some(({ text }) => text.trim()));
  if (header === lines.length - 1) throw new ImportRefusal('CSV 文件没有数据行，请先填写数据后导入');
  return lines
    .map((cells, index) => ({ ...named(recordOf(titles, cells)), label: `第 ${index + 1} 行` }))
    .filter(({ row }, index) => index > header && row.shop_sign_name);
}
