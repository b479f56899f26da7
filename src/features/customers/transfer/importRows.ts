import { type Cell, cellDay, cellDigits, cellTime, digitsOf, recordOf } from '@/core/exchange/spreadsheet';
import { customerColumns } from '@/records/base/customerFields';
import { lookUp } from '@/records/base/fields';
import type { ListKind } from '@/records/customers';
import { __COPY_STATUS_NAME_FOR_GUARD as STATUS_CODES } from '@/records/vocabulary/copyText';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import { FORMAL_CUSTOMER_STATUS_OPTIONS, normalizePricingMode } from '@/records/vocabulary/vocabularies';

import { parseSmartTime } from '../form/smartPaste/datePhrases';

/** The columns of the template, and how a record of any kind of file becomes a customer. */

export type FileKind = 'json' | 'csv' | 'workbook';
export type CustomerImportRow = Record<string, string | number | boolean>;

interface Column {
  title: string;
  field: string;
  isAmount: boolean;
  /** Reads the cell; by default its digits. Undefined leaves the field out. */
  read?: (cell: Cell | undefined, kind: FileKind) => CustomerImportRow[string] | undefined;
}

/** Returns the number in a cell; undefined if there is no finite one. */
export function parseCoord(cell: Cell | undefined): number | undefined {
  const value = typeof cell?.value === 'number' ? cell.value : Number(cellDigits(cell) || Number.NaN);
  return Number.isFinite(value) ? value : undefined;
}

/** Returns the day in a cell. A timestamp stays whole, since its day depends on the time zone. */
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
  ...Object.keys(STATUS_CODES),
]);
const OTHER_WORDS = {
  竞品签约: '竞品已签约',
  已签约: '我方已签约',
  已成交: '我方已签约',
};

/** Returns the status for a word; undefined if it is unknown. */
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

/** "5000度", and as people guess: "约5000度", "2000多度", "500-600度", or in 万度 "约2". The first figure counts. */
const USAGE =
  /^(?:每月|大?约|大概)*\s*([\d.,，]+)(?:\s*[-~～至到]+\s*([\d.,，]+))?(?:多|左右)?\s*(?:(万)多?(?:度|千瓦时|kwh)?|(度|千瓦时|kwh))?(?:\/月)?(?:左右)?$/i;

/** Returns the usage in 万度, like the form: "3万" → "3", "5000度" → "0.5". */
function volume(cell: Cell | undefined): string {
  const text = cellDigits(cell);
  const [, figure, upTo, wan, isInDu] = USAGE.exec(text) ?? [];
  const usage = leadingNumber(figure);
  if (usage === null) return text;
  // "8000-1万" begins with 8000度, "3-5万" with 3万.
  const isSmall = isInDu || (wan && usage > (leadingNumber(upTo) ?? usage));
  return digitsOf(isSmall ? usage / 10_000 : usage);
}

/** Removes the unit of an amount: "0.36元/度" → "0.36". */
function amount(cell: Cell | undefined): string {
  const text = cellDigits(cell);
  const [, figure] = /^([\d.,，]+)\s*(?:元(?:\/(?:度|千瓦时|kwh))?|%)$/i.exec(text) ?? [];
  const value = leadingNumber(figure);
  return value === null ? text : digitsOf(value);
}

const YES = ['是', 'true', '1', '需要', 'yes'];

/** How cells are read, by name or kind of the field. */
const READERS: Readonly<Record<string, Column['read']>> = {
  visit_type: visitType,
  monthly_volume: volume,
  pricing_mode: (cell) => normalizePricingMode(cellDigits(cell)),
  position: parseCoord,
  price: amount,
  amount,
  day,
  time: (cell) => cellTime(cell) ?? parseSmartTime(cellDigits(cell)) ?? cellDigits(cell),
  flag: (cell) => YES.includes(cellDigits(cell).toLowerCase()),
};

const COLUMNS: readonly Column[] = customerColumns.map(({ name, title, kind = '' }) => ({
  title,
  field: name === 'remark' ? 'notes' : name,
  isAmount: kind === 'price' || kind === 'amount',
  read: READERS[name] ?? READERS[kind],
}));

export const TEMPLATE_TITLES = COLUMNS.map(({ title }) => title);

/** Removes the unit of a title, which also counts without it. */
const withoutUnit = (title: string) => title.replace(/\(.+\)$/, '');

/** Titles for the name; the first one with a value counts, as "单位" next to "客户名称" may be a unit. */
const NAMES = ['客户名称', '名称', '店名', '客户', '单位', '公司'];

/** Titles in lists from elsewhere and in the short export. */
const OTHER_TITLES: Readonly<Record<string, readonly string[]>> = {
  shop_sign_name: NAMES,
  company_name: ['工商全名', '公司名称', '企业名称', '单位名称', '户名', '用户名称'],
  phone: ['联系电话', '电话号码', '手机号码', '手机号', '手机', '联系方式', '联系人电话', '对接人手机号'],
  contact_name: ['对接人姓名', '联系人姓名', '对接人'],
  address: ['详细地址', '用电地址'],
  status: ['状态'],
  account_number: ['户号', '用户编号'],
  legal_person_phone: ['法人手机号'],
  contract_price: ['一口价'],
  monthly_volume: ['电量(万度)', '月用电量(万度)', '月预估用电量(万度)'],
  contract_process: ['合同流程进度'],
};

/** Returns the titles that a column is searched by; the first one with a value counts. */
function sourcesOf({ title, field }: Column, kind: FileKind): string[] {
  const titles = [title, withoutUnit(title), ...(OTHER_TITLES[field] ?? [])];
  if (kind !== 'csv' && title.endsWith('(元)')) titles.reverse();
  if (kind === 'json') return field === 'notes' ? [field, 'remark', ...titles] : [field, ...titles];
  return kind === 'workbook' && field === 'unified_social_credit_code' ? [...titles, field] : titles;
}

/** Simplifies a title for comparison: offices write "＊联系 电话：" and break long titles into lines. */
export const normalizeTitle = (title: string): string =>
  title
    .normalize('NFKC')
    .replace(/[\s*]|:$/g, '')
    .toLowerCase();

/** Units in which amounts can be read; in any other they would be wrong. */
const KNOWN_UNIT = /^(?:元(?:\/(?:度|千瓦时|kwh))?|%|万?(?:度|千瓦时|kwh)|.填)$/;
const ENERGY = /^万?(?:度|千瓦时|kwh)$/;

/** Adds the unit of the title to a cell without one. Under "月用量(度)", "5000" means 5000度, but "3万" is 3万度. */
const withUnit = (cell: Cell, unit: string): Cell => {
  const digits = cellDigits(cell);
  const lacksUnit = /\d/.test(digits) && !/万|度|千瓦时|kwh/i.test(digits);
  return ENERGY.test(unit) && lacksUnit ? { ...cell, value: digits + unit } : cell;
};

/** Columns of exports and backups that the template doesn't have. */
const CREATOR = ['created_by', '录入人'];
const ID = ['id', '客户id'];
/** Titles that only exports of this app have. "ID" isn't one: office lists number their lines with it, too. */
const OF_EXPORTS = ['客户id', '工商全名', '归属业务员', '最后编辑人', 'createdat'];

/** Returns how to read lines with these titles. `operator` is the creator of those that don't name one. */
export function rowReader(titles: readonly string[], kind: FileKind, operator: string) {
  const columns = COLUMNS.map((column) => ({
    ...column,
    sources: sourcesOf(column, kind).map(normalizeTitle),
  }));
  const columnOf = new Map(columns.flatMap((column) => column.sources.map((source) => [source, column])));

  const headings = titles.map((title) => {
    const name = normalizeTitle(title);
    const [remark = '', unit = ''] = /[(\[【](.*)[)\]】]/.exec(name) ?? [];
    const plain = name.replace(remark, '');
    // 月用电量(度) is 月用电量(万度) in another unit; without one it might be either.
    const known = columnOf.has(plain) || !ENERGY.test(unit) ? plain : `${plain}(万度)`;
    const column = columnOf.get(known);
    const isWhole = columnOf.has(name) || !column || (column.isAmount && !KNOWN_UNIT.test(unit));
    return isWhole ? { name, unit: '' } : { name: known, unit };
  });
  const names = headings.map(({ name }) => name);
  const listKind: ListKind = names.some((name) => OF_EXPORTS.includes(name)) ? 'export' : 'list';

  return {
    listKind,
    fields: columns
      .filter(({ sources }) => sources.some((source) => names.includes(source)))
      .map(({ field }) => field),
    isTitle: (text: string): boolean => columnOf.has(normalizeTitle(text)),
    /** The titles that nothing is read from. */
    unread: [...new Set(titles)].filter((title) => title && !columnOf.has(names[titles.indexOf(title)]!)),
    /** Returns null for a line without customer data. */
    read(cells: readonly Cell[]): CustomerImportRow | null {
      const record = recordOf(
        names,
        cells.map((cell, at) => withUnit(cell, headings[at]?.unit ?? '')),
      );
      const found = columns.map(({ sources }) => sources.map((name) => record[name]).find(Boolean));
      if (!found.some(Boolean)) return null;
      const fields = columns.map(({ field, read }, at) => {
        const cell = found[at];
        return [field, read ? read(cell, kind) : cellDigits(cell)];
      });
      const textUnder = (titles: string[]) => titles.map((title) => cellDigits(record[title])).find(Boolean);
      fields.push(['created_by', textUnder(CREATOR) || operator || undefined]);
      if (listKind === 'export') fields.push(['id', textUnder(ID)]);
      const row = Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as CustomerImportRow;
      // Lists may have a company's name in these columns. Stored as such, it still identifies the customer
      // after a visit has replaced the name by that on the shop sign.
      const company = NAMES.map((title) => cellDigits(record[title])).find((name) => name.endsWith('公司'));
      return company && !row.company_name ? { ...row, company_name: company } : row;
    },
  };
}
