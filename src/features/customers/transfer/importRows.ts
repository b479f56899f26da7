import { type Cell, cellDay, cellDigits, cellTime, type SheetRecord } from '@/core/exchange/spreadsheet';
import { lookUp } from '@/records/base/fields';
import { FORMAL_CUSTOMER_STATUS_OPTIONS, normalizePricingMode } from '@/records/vocabulary/vocabularies';

/** The columns of the template, and how a record of any kind of file becomes a customer. */

export type FileKind = 'json' | 'csv' | 'workbook';
export type CustomerImportRow = Record<string, string | number | boolean>;

interface Column {
  title: string;
  field: string;
  /** The cell's digits unless given. Undefined leaves the field out. */
  read?: (cell: Cell | undefined, kind: FileKind) => CustomerImportRow[string] | undefined;
}

/** Nothing for what is no finite number. */
export function parseCoord(cell: Cell | undefined): number | undefined {
  const value = typeof cell?.value === 'number' ? cell.value : Number(cellDigits(cell) || Number.NaN);
  return Number.isFinite(value) ? value : undefined;
}

/** A time stamp stays whole: which day it is depends on the time zone. */
function day(cell: Cell | undefined): string {
  const text = cellDigits(cell);
  return text.includes('T') ? text : (cellDay(cell) ?? text);
}

const KNOWN_STATUSES = new Set<string>([
  ...FORMAL_CUSTOMER_STATUS_OPTIONS.map(({ value }) => value),
  '暂存',
  '已拒绝',
  '联系不上',
  '已签约其他售电公司',
  '客户暂无意向',
  '已报价待回复',
  '需要二次拜访',
  '已入室',
  '暂不跟进',
]);

function status(cell: Cell | undefined, kind: FileKind): string {
  const text = cellDigits(cell);
  if (kind !== 'workbook') return text || (kind === 'json' ? 'pending' : '待跟进');
  if (text === '竞品签约') return '竞品已签约';
  return KNOWN_STATUSES.has(text) ? text : '待跟进';
}

/** The codes that older and imported customers carry. */
export const VISIT_TYPE_LABELS = { onsite: '实地拜访', phone: '电话拜访', online: '线上拜访' };

function visitType(cell: Cell | undefined, kind: FileKind): string {
  const text = cellDigits(cell);
  if (kind !== 'workbook') return text || (kind === 'json' ? 'onsite' : '实地拜访');
  if (Object.values(VISIT_TYPE_LABELS).includes(text)) return text;
  return lookUp(VISIT_TYPE_LABELS, text) ?? '实地拜访';
}

const YES = ['是', 'true', '1', '需要', 'yes'];

const COLUMNS: readonly Column[] = [
  { title: '门头名称', field: 'shop_sign_name' },
  { title: '工商全称', field: 'company_name' },
  { title: '统一社会信用代码', field: 'unified_social_credit_code' },
  { title: '联系人', field: 'contact_name' },
  { title: '电话', field: 'phone' },
  { title: '微信', field: 'wechat' },
  { title: '部门', field: 'department' },
  { title: '地址', field: 'address' },
  { title: '纬度', field: 'latitude', read: parseCoord },
  { title: '经度', field: 'longitude', read: parseCoord },
  { title: '经营类型', field: 'business_type' },
  { title: '客户状态', field: 'status', read: status },
  { title: '拜访类型', field: 'visit_type', read: visitType },
  { title: '路线', field: 'route' },
  { title: '用电户号', field: 'account_number' },
  { title: '备注', field: 'notes' },
  { title: '计价方式', field: 'pricing_mode', read: (cell) => normalizePricingMode(cellDigits(cell)) },
  { title: '合同价格', field: 'contract_price' },
  { title: '月用量', field: 'monthly_volume' },
  { title: '签约日期', field: 'contract_date', read: day },
  { title: '合同到期日期', field: 'contract_expiry_date', read: day },
  { title: '法人姓名', field: 'legal_person_name' },
  { title: '法人电话', field: 'legal_person_phone' },
  {
    title: '是否需要绿电',
    field: 'needs_green_power',
    read: (cell) => YES.includes(cellDigits(cell).toLowerCase()),
  },
  { title: '绿电对接百分比(%)', field: 'green_power_percent' },
  { title: '尖峰价(元)', field: 'sharp_peak_price' },
  { title: '峰价(元)', field: 'peak_price' },
  { title: '平价(元)', field: 'flat_price' },
  { title: '谷价(元)', field: 'valley_price' },
  { title: '深谷价(元)', field: 'deep_valley_price' },
  { title: '竞品价格', field: 'competitor_price' },
  { title: '竞品到期日期', field: 'competitor_expiry_date', read: day },
  { title: '竞品信息', field: 'competitor_info' },
  { title: '合同流程', field: 'contract_process' },
  { title: '续约状态', field: 'renewal_status' },
  { title: '续约日期', field: 'renewal_date', read: day },
  { title: '下次跟进日期', field: 'follow_up_date', read: day },
  { title: '预约时间', field: 'follow_up_time', read: (cell) => cellTime(cell) ?? cellDigits(cell) },
];

export const TEMPLATE_TITLES = COLUMNS.map(({ title }) => title);

/** A title also counts without its unit. */
const withoutUnit = (title: string) => title.replace(/\(.+\)$/, '');

export const isTemplateTitle = (text: string): boolean =>
  TEMPLATE_TITLES.some((title) => text === title || text === withoutUnit(title));

/** Under which names a column is looked for, the first filled one counting. */
function sourcesOf({ title, field }: Column, kind: FileKind): string[] {
  const titles = [title, withoutUnit(title)];
  if (kind !== 'csv' && title.endsWith('(元)')) titles.reverse();
  if (kind === 'json') return field === 'notes' ? [field, 'remark', ...titles] : [field, ...titles];
  return kind === 'workbook' && field === 'unified_social_credit_code' ? [...titles, field] : titles;
}

/** For the records of one file. Without an operator they name nobody as their creator. */
export function rowMaker(kind: FileKind, operator: string): (record: SheetRecord) => CustomerImportRow {
  const columns = COLUMNS.map((column) => ({ ...column, sources: sourcesOf(column, kind) }));
  return (record) => {
    const fields = columns.map(({ field, sources, read }) => {
      const cell = sources.map((name) => record[name]).find(Boolean);
      return [field, read ? read(cell, kind) : cellDigits(cell)];
    });
    fields.push(['created_by', operator || undefined]);
    return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as CustomerImportRow;
  };
}
