import { amountCell, type NewSheet, type WrittenValue } from '@/core/exchange/spreadsheet';
import { dateKeyToLocal } from '@/core/lib/dateKeys';
import { momentText } from '@/core/lib/dateText';
import {
  customerColumns,
  type CustomerFieldName,
  priceInUse,
  pricingModeOf,
  storedRemark,
} from '@/records/base/customerFields';
import { type Fields, firstNonEmpty, firstText, firstTruthy, isSet, lookUp } from '@/records/base/fields';
import { parseTags } from '@/records/base/leadTags';
import type { Lead } from '@/records/base/leadTypes';
import { timeOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import { pricingModeLabel } from '@/records/vocabulary/vocabularies';

import { VISIT_TYPE_LABELS } from './importRows';

/** The layouts of the exported sheets. */

type Read<Row = Fields> = (record: Row, index: number) => WrittenValue;
type Column<Row> = readonly [title: string, width: number, read: Read<Row>];

const sheetOf = <Row>(name: string, columns: readonly Column<Row>[], records: readonly Row[]): NewSheet => ({
  name,
  widths: columns.map(([, width]) => width),
  rows: [
    columns.map(([title]) => title),
    ...records.map((record, index) => columns.map(([, , read]) => read(record, index))),
  ],
});

/** Writes a field as text even if it was stored as a number, which a spreadsheet would shorten. */
const text =
  (...fields: string[]): Read =>
  (record) =>
    firstText(record, ...fields);
/** Writes a number; zero means that none was entered and stays empty. */
const figure =
  (field: string): Read =>
  (record) =>
    amountCell(firstTruthy(record, field));
const figureOrZero =
  (field: string): Read =>
  (record) =>
    amountCell(firstNonEmpty(record, field));

/** Writes date and time, or only the date if no time is stored. */
const moment =
  (...fields: string[]): Read =>
  (record) => {
    const written = firstText(record, ...fields);
    return dateKeyToLocal(written) ? written : momentText(timeOf(firstTruthy(record, ...fields))) || written;
  };

const price =
  (field: CustomerFieldName): Read =>
  (record) =>
    amountCell(priceInUse(record, field));
const pricingMode: Read = (record) => pricingModeLabel(pricingModeOf(record));
const creator: Read = (record) =>
  firstText(record, 'created_by') || firstText(Object(record.creator) as Fields, 'username');
const visitType: Read = (record) => {
  const type = firstText(record, 'visit_type');
  return lookUp(VISIT_TYPE_LABELS, type) ?? type;
};

/** How to write the fields for which the format of their kind isn't enough. */
const WRITTEN: Partial<Record<CustomerFieldName, Read>> = {
  unified_social_credit_code: text('unified_social_credit_code', 'creditCode'),
  visit_type: visitType,
  remark: storedRemark,
  pricing_mode: pricingMode,
  needs_green_power: ({ needs_green_power }) => (isSet(needs_green_power) ? '是' : '否'),
  green_power_percent: figureOrZero('green_power_percent'),
};

const byKind = (name: CustomerFieldName, kind?: string): Read => {
  if (kind === 'price') return price(name);
  return kind === 'amount' || kind === 'position' ? figure(name) : text(name);
};

const FIELDS = customerColumns.map(({ name, title, width, kind }) => ({
  name,
  column: [title, width, WRITTEN[name] ?? byKind(name, kind)] as const,
}));
const FOLLOW_UP = FIELDS.filter(({ name }) => name === 'follow_up_date' || name === 'follow_up_time');
const OTHERS = FIELDS.filter((field) => !FOLLOW_UP.includes(field));
const REMARK = OTHERS.findIndex(({ name }) => name === 'remark');
const columnsOf = (fields: typeof FIELDS) => fields.map(({ column }) => column);

const FULL: readonly Column<Customer>[] = [
  ['序号', 6, (_, index) => index + 1],
  ...columnsOf(OTHERS.slice(0, REMARK)),
  ['归属业务员', 12, (row, at) => firstText(row, 'owner_name', 'ownerName') || creator(row, at)],
  ...columnsOf(FOLLOW_UP),
  ...columnsOf(OTHERS.slice(REMARK)),
  ['现场拜访次数', 14, ({ onsite_visit_count }) => onsite_visit_count ?? 0],
  ['电话拜访次数', 14, ({ phone_visit_count }) => phone_visit_count ?? 0],
  ['最后拜访时间', 18, (row, at) => moment('last_visit_at')(row, at) || '未拜访'],
  ['创建时间', 18, moment('created_at', 'createdAt')],
  ['录入人', 12, creator],
  ['所属团队', 14, text('team_name', 'teamName')],
  ['所属小组', 14, text('group_name', 'groupName')],
  ['最后编辑人', 12, text('last_edited_by')],
  ['最后编辑时间', 18, moment('last_edited_at')],
  ['客户ID', 36, text('id')],
];

const SHORT: readonly Column<Customer>[] = [
  ['工商全名', 28, text('company_name', 'shop_sign_name')],
  ['地址', 35, text('address')],
  ['对接人', 10, text('contact_name')],
  ['对接人手机号', 15, text('phone', 'contact_phone')],
  ['法人姓名', 10, text('legal_person_name')],
  ['法人手机号', 15, text('legal_person_phone')],
  ['经营类型', 12, text('business_type')],
  ['计价方式', 12, pricingMode],
  ['一口价(元/度)', 12, price('contract_price')],
  ['峰价(元/度)', 10, price('peak_price')],
  ['平价(元/度)', 10, price('flat_price')],
  ['谷价(元/度)', 10, price('valley_price')],
  ['电量(万度)', 11, figure('monthly_volume')],
  ['签约日期', 12, text('contract_date')],
  ['合同流程进度', 18, text('contractProcess', 'contract_process')],
  ['备注', 30, storedRemark],
  ['所属小组', 14, text('groupName', 'group_name')],
];

const LEADS: readonly Column<Lead>[] = [
  ['客户ID', 36, text('id')],
  ['客户名称', 26, text('name', 'customer_name')],
  ['电话', 14, text('phone')],
  ['地址', 30, text('address')],
  ['所属地区', 16, text('region')],
  ['联系人', 12, text('contact_person')],
  ['法人', 12, text('legal_person')],
  ['电表户号', 16, text('meter_number')],
  ['用电量', 12, figureOrZero('electricity_usage')],
  ['供电所', 16, text('power_station')],
  ['价格模式', 10, text('price_mode')],
  ['固定价', 10, figureOrZero('fixed_price')],
  ['峰价', 10, figureOrZero('peak_price')],
  ['平价', 10, figureOrZero('flat_price')],
  ['谷价', 10, figureOrZero('valley_price')],
  ['客户状态', 12, text('customer_status', 'status')],
  ['入市状态', 18, text('entry_status', 'market_status')],
  ['标签', 12, ({ follow_up_tag }) => parseTags(follow_up_tag).join('、')],
  ['备注', 30, text('last_note', 'followup_notes')],
  ['纬度', 12, figureOrZero('latitude')],
  ['经度', 12, figureOrZero('longitude')],
];

/** Titles of all exported columns. An import may skip some of them without telling the user. */
export const EXPORTED_TITLES: readonly string[] = [...FULL, ...SHORT].map(([title]) => title);

/** Returns the sheet with all columns. The customers need the figures of their visits (`addFigures`). */
export const fullSheet = (customers: readonly Customer[]): NewSheet => sheetOf('客户列表', FULL, customers);
export const shortSheet = (customers: readonly Customer[]): NewSheet => sheetOf('简约导出', SHORT, customers);
export const leadSheet = (leads: readonly Lead[]): NewSheet => sheetOf('线索客户', LEADS, leads);

export function summarySheet(customers: readonly Customer[]): NewSheet {
  const share = (label: string, ...statuses: string[]) => {
    const count = customers.filter(({ status }) => statuses.includes(status ?? '')).length;
    return [label, count, `${((count / customers.length) * 100).toFixed(1)}%`];
  };
  return {
    name: '统计概览',
    widths: [15, 10, 10],
    rows: [
      ['客户数据统计'],
      [''],
      ['统计项', '数量', '占比'],
      ['客户总数', customers.length, '100%'],
      share('已签约', '我方已签约'),
      share('跟进中', '有意向'),
      share('待跟进', '待跟进'),
      share('已流失', '无意向', '已拒绝', '客户暂无意向'),
      [''],
      ['导出时间', momentText(Date.now())],
      ['筛选条件', '无'],
    ],
  };
}
