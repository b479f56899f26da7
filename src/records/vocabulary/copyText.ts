import { storedRemark } from '@/records/base/customerFields';
import { lookUp, trimmedText } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';

import { withAgreedPrices } from './quotes';
import { pricingModeLabel } from './vocabularies';

/** What people and imports write for "nothing". */
const BLANKS = ['', '-', '--', '---', '无', 'null', 'undefined', 'NaN'];

/** Status codes of old records. */
export const __COPY_STATUS_NAME_FOR_GUARD: Readonly<Record<string, string>> = {
  draft: '暂存',
  pending: '待跟进',
  following: '跟进中',
  signed: '已签约',
  lost: '已流失',
  active: '活跃',
  inactive: '非活跃',
};

type Form = (text: string) => string;
type Row = readonly [label: string, field: keyof Customer & string, form?: Form];

const money: Form = (text) => (text.endsWith('元') ? text : `${text}元`);
const date: Form = (text) => dayOf(text) || text;
const status: Form = (text) => lookUp(__COPY_STATUS_NAME_FOR_GUARD, text) ?? text;

const SECTIONS: readonly { title: string; rows: readonly Row[] }[] = [
  {
    title: '基本信息',
    rows: [
      ['门头名称', 'shop_sign_name'],
      ['联系人', 'contact_name'],
      ['联系电话', 'phone'],
      ['法人姓名', 'legal_person_name'],
      ['法人电话', 'legal_person_phone'],
    ],
  },
  {
    title: '地址信息',
    rows: [
      ['所属地区', 'route'],
      ['详细地址', 'address'],
    ],
  },
  {
    title: '业务信息',
    rows: [
      ['客户状态', 'status', status],
      ['业务类型', 'business_type'],
      ['拜访类型', 'visit_type'],
      ['定价模式', 'pricing_mode', pricingModeLabel],
    ],
  },
  {
    title: '价格信息',
    rows: [
      ['尖峰价', 'sharp_peak_price', money],
      ['高峰价', 'peak_price', money],
      ['平价', 'flat_price', money],
      ['低谷价', 'valley_price', money],
      ['深谷价', 'deep_valley_price', money],
      ['月用量', 'monthly_volume'],
    ],
  },
  {
    title: '合同信息',
    rows: [
      ['合同日期', 'contract_date', date],
      ['合同价格', 'contract_price', money],
      ['合同到期', 'contract_expiry_date', date],
    ],
  },
  {
    title: '竞品信息',
    rows: [
      ['竞争对手', 'competitor_info'],
      ['对手价格', 'competitor_price', money],
      ['对手到期', 'competitor_expiry_date', date],
    ],
  },
  {
    title: '跟进信息',
    rows: [
      ['跟进日期', 'follow_up_date', date],
      ['跟进时间', 'follow_up_time'],
    ],
  },
];

/** Returns the trimmed text of a value; an empty string for placeholders such as "无". */
function plain(value: unknown): string {
  if (Array.isArray(value)) return value.map(plain).filter(Boolean).join('、');
  const text = trimmedText(value);
  return BLANKS.includes(text) ? '' : text;
}

/**
 * Returns a customer's details for the clipboard: all fields that are filled in, by section, with the notes
 * last.
 */
export function buildCustomerCopyText(customer: Partial<Customer> | null | undefined): string {
  if (!customer) return '';
  const name = plain(customer.company_name) || plain(customer.shop_sign_name) || '未命名客户';
  const lines = [`【客户信息】${name}`];
  const told: Partial<Customer> = withAgreedPrices(customer);
  for (const { title, rows } of SECTIONS) {
    const filled = rows.flatMap(([label, field, form]) => {
      const text = plain(told[field]);
      return text ? [`${label}：${form ? form(text) : text}`] : [];
    });
    if (filled.length > 0) lines.push(`【${title}】`, ...filled);
  }
  const notes = plain(storedRemark(customer));
  if (notes) lines.push('【备注】', notes);
  return lines.join('\n');
}
