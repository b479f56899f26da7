import { firstTruthy, hasValue, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { formatKwh, formatLeadUsageWan, leadMonthlyKwh } from '@/records/vocabulary/usage';

import { leadEntryStatus } from '../../rules/nameAndStatus';
import { parseTags } from '../../tags/tagText';

export const contactOf = (lead: Lead): string => lead.contact_person || lead.legal_person || '';

export function usageLine(lead: Lead): string {
  const monthly = leadMonthlyKwh(lead);
  if (monthly) return `年体量 ${formatKwh(monthly * 12)} · 月均 ${formatKwh(monthly)}`;
  const stored = formatLeadUsageWan(lead);
  return stored && `月体量 ${stored}`;
}

export function cardPrice({ price_mode, fixed_price, peak_price, flat_price, valley_price }: Lead): string {
  if (price_mode === '峰平谷')
    return `峰:${peak_price || '-'} 平:${flat_price || '-'} 谷:${valley_price || '-'}`;
  return fixed_price ? `${fixed_price}元/kWh` : '';
}

export const noteLine = (lead: Lead, lastNote = ''): string =>
  trimmedText(firstTruthy(lead, 'last_note', 'notes', 'remark', 'followup_notes') ?? lastNote);

/** Returns the text that "复制客户资料" copies. */
export function cardAsText(lead: Lead): string {
  const hasUsage = lead.electricity_usage || lead.usage_monthly_kwh;
  const lines = {
    公司: lead.name,
    联系人: contactOf(lead),
    电话: lead.phone,
    地址: lead.address,
    地区: lead.region,
    供电所: lead.power_station,
    行业类别: lead.industry_type,
    电量: hasUsage ? formatLeadUsageWan(lead) : '',
    电表户号: lead.meter_number,
    签约价格: cardPrice(lead),
    入市状态: leadEntryStatus(lead),
    客户状态: lead.customer_status,
    标签: parseTags(lead.follow_up_tag).join('、'),
    备注: lead.last_note,
  };
  return Object.entries(lines)
    .filter(([, value]) => hasValue(value))
    .map(([label, value]) => `${label}: ${value}`)
    .join('\n');
}
