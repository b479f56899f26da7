import {
  type Cell,
  cellDay,
  cellDigits,
  cellTime,
  digitsOf,
  type SheetRecord,
} from '@/core/exchange/spreadsheet';
import { customerColumns } from '@/records/base/customerFields';
import { lookUp } from '@/records/base/fields';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import { FORMAL_CUSTOMER_STATUS_OPTIONS, normalizePricingMode } from '@/records/vocabulary/vocabularies';

import { parseSmartTime } from '../form/smartPaste/datePhrases';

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
const OTHER_WORDS = {
  竞品签约: '竞品已签约',
  已签约: '我方已签约',
  已成交: '我方已签约',
  pending: 'pending',
};

/** Undefined for a word that no customer's status is known by. */
export function statusOf(word: string, kind: FileKind): string | undefined {
  if (!word) return kind === 'json' ? 'pending' : NO_STATUS;
  return KNOWN_STATUSES.has(word) ? word : lookUp(OTHER_WORDS, word);
}
export const NO_STATUS = '待跟进';

/** The codes that older and imported customers carry. */
export const VISIT_TYPE_LABELS = { onsite: '实地拜访', phone: '电话拜访', online: '线上拜访' };

function visitType(cell: Cell | undefined, kind: FileKind): string {
  const text = cellDigits(cell);
  if (kind !== 'workbook') return text || (kind === 'json' ? 'onsite' : '实地拜访');
  if (Object.values(VISIT_TYPE_LABELS).includes(text)) return text;
  return lookUp(VISIT_TYPE_LABELS, text) ?? '实地拜访';
}

/** In 万度, as the form has it: "3万" → "3", "5000度" → "0.5". */
function volume(cell: Cell | undefined): string {
  const text = cellDigits(cell);
  const [, figure, wan] = /^([\d.,，]+)\s*(?:(万)(?:度|千瓦时|kwh)?|度|千瓦时|kwh)$/i.exec(text) ?? [];
  const usage = leadingNumber(figure);
  return usage === null ? text : digitsOf(wan ? usage : usage / 10_000);
}

const YES = ['是', 'true', '1', '需要', 'yes'];

/** By a field's name, else by its kind. */
const READERS: Readonly<Record<string, Column['read']>> = {
  visit_type: visitType,
  monthly_volume: volume,
  pricing_mode: (cell) => normalizePricingMode(cellDigits(cell)),
  position: parseCoord,
  day,
  time: (cell) => cellTime(cell) ?? parseSmartTime(cellDigits(cell)) ?? cellDigits(cell),
  flag: (cell) => YES.includes(cellDigits(cell).toLowerCase()),
};

const COLUMNS: readonly Column[] = customerColumns.map(({ name, title, kind = '' }) => ({
  title,
  field: name === 'remark' ? 'notes' : name,
  read: READERS[name] ?? READERS[kind],
}));

export const TEMPLATE_TITLES = COLUMNS.map(({ title }) => title);

/** A title also counts without its unit. */
const withoutUnit = (title: string) => title.replace(/\(.+\)$/, '');

/** What lists from elsewhere call them. */
const OTHER_TITLES: Readonly<Record<string, readonly string[]>> = {
  shop_sign_name: ['客户名称', '名称'],
  phone: ['联系电话', '手机号码', '手机号', '手机', '联系方式'],
  contact_name: ['对接人姓名', '联系人姓名'],
  address: ['详细地址'],
};

/** Under which names a column is looked for, the first filled one counting. */
function sourcesOf({ title, field }: Column, kind: FileKind): string[] {
  const titles = [title, withoutUnit(title), ...(OTHER_TITLES[field] ?? [])];
  if (kind !== 'csv' && title.endsWith('(元)')) titles.reverse();
  if (kind === 'json') return field === 'notes' ? [field, 'remark', ...titles] : [field, ...titles];
  return kind === 'workbook' && field === 'unified_social_credit_code' ? [...titles, field] : titles;
}

/** The fields for which a list with these titles has a column. */
export const fieldsUnder = (titles: readonly string[], kind: FileKind): string[] =>
  COLUMNS.filter((column) => sourcesOf(column, kind).some((source) => titles.includes(source))).map(
    ({ field }) => field,
  );

/** The titles of a list that nothing is read from. */
export const unreadTitles = (titles: readonly string[], kind: FileKind): string[] => {
  const read = new Set(COLUMNS.flatMap((column) => sourcesOf(column, kind)));
  return titles.filter((title) => title && !read.has(title));
};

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
