import { amountCell, type WrittenValue } from '@/core/exchange/spreadsheet';
import { makeId } from '@/core/lib/ids';
import { type CustomerFieldName, storedRemark } from '@/records/base/customerFields';
import { firstText, firstTruthy, lookUp } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import { withAgreedPrices } from '@/records/vocabulary/quotes';
import { pricingModeLabel } from '@/records/vocabulary/vocabularies';

import { type CustomerVisitGroup, visitDateText } from '../counting/visitRows';

/** A spreadsheet of the statistics tab. */
interface StatsSheet {
  /** The file's name, without the day. */
  title: string;
  name: string;
  headers: readonly string[];
  rows: WrittenValue[][];
}

const field = (name: CustomerFieldName) => (customer: Customer) => firstText(customer, name);
const amount = (name: CustomerFieldName) => (customer: Customer) => amountCell(firstTruthy(customer, name));

/** Columns in the order of the sheet with all customers. */
const COLUMNS = {
  序号: (_, index) => index + 1,
  门头名称: field('shop_sign_name'),
  工商全称: field('company_name'),
  联系人: field('contact_name'),
  电话: field('phone'),
  地址: field('address'),
  经营类型: field('business_type'),
  客户状态: field('status'),
  拜访类型: field('visit_type'),
  路线: field('route'),
  归属业务员: field('created_by'),
  下次跟进日期: field('follow_up_date'),
  预约时间: field('follow_up_time'),
  备注: storedRemark,
  计价方式: ({ pricing_mode }) => pricingModeLabel(pricing_mode),
  合同价格: amount('contract_price'),
  月用量: amount('monthly_volume'),
  签约日期: field('contract_date'),
  合同到期日期: field('contract_expiry_date'),
  法人姓名: field('legal_person_name'),
  法人电话: field('legal_person_phone'),
  竞品价格: amount('competitor_price'),
  竞品到期日期: field('competitor_expiry_date'),
  竞品信息: field('competitor_info'),
  '峰价(元)': amount('peak_price'),
  '平价(元)': amount('flat_price'),
  '谷价(元)': amount('valley_price'),
  创建时间: (customer) => visitDateText(firstText(customer, 'created_at', 'createdAt')),
  客户ID: ({ id }) => id || makeId('offline', 9),
} satisfies Record<string, (customer: Customer, index: number) => WrittenValue>;

type Header = keyof typeof COLUMNS;

const ALL = Object.keys(COLUMNS) as Header[];
const upTo = (last: Header) => ALL.slice(0, ALL.indexOf(last) + 1);
const NOT_AMONG_CONTRACTS: Header[] = ['拜访类型', '下次跟进日期', '预约时间', '备注'];

interface CustomerKind {
  title: string;
  name?: string;
  status?: string;
  headers: Header[];
}

const KINDS: Record<string, CustomerKind> = {
  all: { title: '全部客户', headers: ALL },
  interested: { title: '有意向客户', status: '有意向', headers: upTo('备注') },
  signed: {
    title: '已签约客户',
    status: '我方已签约',
    headers: [...upTo('谷价(元)').filter((header) => !NOT_AMONG_CONTRACTS.includes(header)), '备注'],
  },
};
const OTHER_KIND: CustomerKind = { title: '导出数据', name: '数据', headers: [...upTo('地址'), '客户状态'] };

export function customerSheet(kind: string, customers: readonly Customer[]): StatsSheet {
  const { title, name = title, status, headers } = lookUp(KINDS, kind) ?? OTHER_KIND;
  const rows = customers
    .filter((customer) => !status || customer.status === status)
    .map(withAgreedPrices)
    .map((customer, index) => headers.map((header) => COLUMNS[header](customer, index)));
  return { title, name, headers, rows };
}

export const visitSheet = (groups: readonly CustomerVisitGroup[]): StatsSheet => ({
  title: '拜访记录',
  name: '拜访记录',
  headers: [
    '门头名称',
    '工商全称',
    '联系人',
    '电话',
    '现场拜访次数',
    '电话拜访次数',
    '最后拜访时间',
    '客户状态',
  ],
  rows: groups.map(({ shop_sign_name, onsite_count, phone_count, visits }) => {
    const [{ company_name, contact_name, phone, customer_status }] = visits;
    const latest = visits.reduce((one, other) =>
      timeOf(other.visit_date) > timeOf(one.visit_date) ? other : one,
    );
    const visitedLast = visitDateText(latest.visit_date);
    return [
      shop_sign_name,
      company_name,
      contact_name,
      phone,
      onsite_count,
      phone_count,
      visitedLast,
      customer_status,
    ];
  }),
});
