import { utf8Encode, writeBytesChunked } from '@/core/exchange/chunked/files';
import { shareFile } from '@/core/exchange/fileSharing';
import { todayKey } from '@/core/lib/dateKeys';
import { documentFolder } from '@/platform/fileSystem';
import { customerColumns, priceInUse, pricingModeOf, storedRemark } from '@/records/base/customerFields';
import { type Fields, firstTruthy } from '@/records/base/fields';
import { readAllCustomers } from '@/records/customers';
import { getLocalOutcallCustomers } from '@/records/leads';
import { pricingModeLabel } from '@/records/vocabulary/vocabularies';

import { logErrors } from '../failures';

/** Customers and leads as tables for a spreadsheet program. Offered to screens; none calls it. */

type Cell = (record: Fields) => unknown;
type Columns = Readonly<Record<string, Cell>>;

/** Creates a column from the first of these fields with a value. Zero and false give an empty cell. */
const field =
  (...names: string[]): Cell =>
  (record) =>
    firstTruthy(record, ...names);

/** Columns of the spreadsheets that this table does not have. */
const LEFT_OUT = [
  'unified_social_credit_code',
  'latitude',
  'longitude',
  'needs_green_power',
  'green_power_percent',
];

const cellOf = ({ name, kind }: (typeof customerColumns)[number]): Cell => {
  if (name === 'pricing_mode') return (customer) => pricingModeLabel(pricingModeOf(customer));
  if (kind === 'price') return (customer) => priceInUse(customer, name);
  return name === 'remark' ? storedRemark : field(name);
};

const CUSTOMER_COLUMNS: Columns = {
  ID: field('id'),
  ...Object.fromEntries(
    customerColumns
      .filter(({ name }) => !LEFT_OUT.includes(name))
      .map((column) => [column.title.replace('(元)', ''), cellOf(column)]),
  ),
  现场拜访次数: (customer) => customer.onsite_visit_count || 0,
  电话拜访次数: (customer) => customer.phone_visit_count || 0,
  最后拜访时间: field('last_visit_at'),
  创建时间: field('created_at', 'createdAt'),
  更新时间: field('updated_at', 'updatedAt'),
  录入人: field('created_by', 'createdBy'),
  最后编辑人: field('last_edited_by'),
  最后编辑时间: field('last_edited_at'),
};

const LEAD_COLUMNS: Columns = {
  客户ID: (lead) => lead.id,
  客户名称: field('name', 'customer_name'),
  电话: field('phone'),
  地址: field('address'),
  所属地区: field('region'),
  联系人: field('contact_person'),
  法人: field('legal_person'),
  电表户号: field('meter_number'),
  用电量: (lead) => lead.electricity_usage,
  供电所: field('power_station'),
  价格模式: field('price_mode'),
  固定价: field('fixed_price'),
  峰价: field('peak_price'),
  平价: field('flat_price'),
  谷价: field('valley_price'),
  客户状态: field('customer_status', 'status'),
  入市状态: field('entry_status', 'market_status'),
  标签: field('follow_up_tag'),
  备注: field('last_note', 'followup_notes'),
};

const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

function tableOf(columns: Columns, records: readonly Fields[], written: (text: string) => string): string {
  const cells = Object.values(columns);
  const rows = records.map((record) => cells.map((cell) => written(String(cell(record) ?? ''))));
  return [Object.keys(columns), ...rows].map((row) => row.join(',')).join('\n');
}

export const exportCustomersToCSV = (customers: readonly Fields[]): string =>
  tableOf(CUSTOMER_COLUMNS, customers, quoted);

export const exportOutcallCustomersToCSV = (leads?: readonly Fields[] | null): string =>
  tableOf(LEAD_COLUMNS, leads ?? [], (text) => (/[",\n]/.test(text) ? quoted(text) : text));

/** Exports and shares both tables in one file. */
export const exportCustomersCSVAndShare = (): Promise<void> =>
  logErrors('Export CSV failed:', async () => {
    const [customers, leads] = await Promise.all([
      readAllCustomers(),
      getLocalOutcallCustomers().catch(() => []),
    ]);
    const uri = `${documentFolder}客户列表_${todayKey()}.csv`;
    const text = `${exportCustomersToCSV(customers)}\n${exportOutcallCustomersToCSV(leads)}`;
    await writeBytesChunked(uri, utf8Encode(text));
    await shareFile(uri, { dialogTitle: '导出客户列表' });
  });
