import {
  cellDigits,
  encodingAdvice,
  readSpreadsheet,
  type Sheet,
  XLSX_TYPE,
} from '@/core/exchange/spreadsheet';
import { pickDocuments } from '@/platform/documentPicker';
import { readPicked } from '@/platform/documentPicker/pickedCopy';
import { numberOrNull } from '@/records/base/fields';
import { leadColumns, type SheetFieldName } from '@/records/base/leadFields';
import { bareNumber } from '@/records/base/phoneSearch';
import { normalizeLeadUsageClient } from '@/records/vocabulary/usage';
import { LEAD_ENTRY_STATUSES } from '@/records/vocabulary/vocabularies';

import { keyOf, normalizeHeader, normalizePriceModeClient } from './columns';
import { BLANK_SHEET } from './workbooks';

function recordOf(row: Record<SheetFieldName, string>, now: string) {
  const usage = normalizeLeadUsageClient({ monthKwh: row.usage_monthly_kwh, yearKwh: row.usage_raw_kwh });
  const [status, entry] = [row.customer_status, row.entry_status || '未入市'];
  return {
    ...row,
    customer_name: row.customer_name || row.company_name,
    electricity_usage: usage?.tier ?? '',
    usage_raw_kwh: usage?.rawKwh ?? null,
    usage_monthly_kwh: usage?.monthlyKwh ?? null,
    usage_period: usage?.period ?? '',
    price_mode: normalizePriceModeClient(row.price_mode),
    // An entry status in this column is in the wrong place.
    customer_status: !status || LEAD_ENTRY_STATUSES.includes(status) ? '待跟进' : status,
    market_status: entry,
    entry_status: entry,
    visit_type: row.visit_type || '电话拜访',
    latitude: numberOrNull(row.latitude),
    longitude: numberOrNull(row.longitude),
    created_at: now,
    updated_at: now,
  };
}

export type LeadImportRecord = ReturnType<typeof recordOf>;

interface LeadImportResult {
  customers: LeadImportRecord[];
  /** Messages for the user, in the order of the rows. */
  errors: string[];
  /** Includes skipped rows. */
  totalRows: number;
  detectedHeaders: string[];
}

const nothingRead = (...errors: string[]): LeadImportResult => ({
  customers: [],
  errors,
  totalRows: 0,
  detectedHeaders: [],
});

const filledRows = ({ rows }: Sheet): string[][] =>
  rows.map((row) => row.map(cellDigits)).filter((row) => row.some(Boolean));

/**
 * Returns the sheet to import. The template has one with examples and a blank one: if the blank one is filled
 * in, the examples are ignored.
 */
const sheetToRead = (sheets: readonly [Sheet, ...Sheet[]]): Sheet =>
  sheets.find((sheet) => sheet.name === BLANK_SHEET && filledRows(sheet).length > 1) ??
  sheets.find(({ name }) => /客户|名单|数据|模板|sheet1/i.test(name)) ??
  sheets[0];

/** Number of rows that are searched for the header, since titles may precede it. */
const HEADER_WITHIN = 10;

function readRows(rows: readonly string[][]): LeadImportResult {
  const at = rows.slice(0, HEADER_WITHIN).findIndex((row) => row.map(normalizeHeader).includes('客户名称'));
  const keys = rows[at]?.map(normalizeHeader);
  if (!keys) {
    const first = rows[0]?.join('、') || '(空)';
    return nothingRead(`没找到表头行，请先下载「导入模板」按格式填写。\n文件第一行读到的内容是：${first}`);
  }
  const data = rows.slice(at + 1);
  const result = {
    ...nothingRead(),
    totalRows: data.length,
    detectedHeaders: [...new Set(keys)].filter(Boolean),
  };
  if (data.length === 0) result.errors.push('表头下面没有数据行，请至少填写 1 行客户信息');

  const places = leadColumns.map((column) => [column.name, keys.indexOf(keyOf(column))] as const);
  const now = new Date().toISOString();
  const seen = new Set<string>();
  data.forEach((row, place) => {
    const skip = (reason: string) => result.errors.push(`第 ${at + place + 2} 行：${reason}，已跳过`);
    const cells = places.map(([name, column]) => [name, row[column] ?? '']);
    const record = recordOf(Object.fromEntries(cells) as Record<SheetFieldName, string>, now);
    const key = `${record.customer_name}_${bareNumber(record.phone)}`;
    if (!record.customer_name) skip('客户名称为空');
    else if (seen.has(key)) skip(`重复数据（${record.customer_name}）`);
    else result.customers.push(record);
    seen.add(key);
  });
  return result;
}

const FILE_TYPES = [
  XLSX_TYPE,
  'application/vnd.ms-excel',
  'text/csv',
  'text/comma-separated-values',
  'application/octet-stream',
  '*/*',
];

/** Lets the user pick a file and reads it. Fails only if the picker does; `errors` has all other problems. */
export async function importCustomersFrontend(): Promise<LeadImportResult> {
  const [file] = await pickDocuments({ types: FILE_TYPES });
  if (!file) return nothingRead();
  try {
    return readRows(filledRows(sheetToRead(await readSpreadsheet(await readPicked(file)))));
  } catch (error) {
    console.error('导入失败:', error);
    const reason = (error as Error).message.replace(encodingAdvice(error), '') || '未知错误';
    const advice = /\.csv$/i.test(file.name) ? '（CSV 请用 UTF-8 编码另存）' : '';
    return nothingRead(`文件解析失败: ${reason}${advice}`);
  }
}
