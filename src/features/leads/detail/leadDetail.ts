import type { Lead } from '@/records/base/leadTypes';
import { getLocalOutcallCustomers, readLead } from '@/records/leads';

import { leadEntryStatus, leadName } from '../rules/leadFields';
import { labelled } from '../actions/copyAndSay';

/** By its id, else by its name. While the backend is not reached, the one `shown` stays. */
export async function findLead(idOrName: string, shown: Lead | null = null): Promise<Lead | null> {
  if (!idOrName) return null;
  const { lead } = await readLead(idOrName, shown);
  if (lead) return lead;
  const all = await getLocalOutcallCustomers();
  return (
    all.find(({ id }) => String(id) === idOrName) ??
    all.find(({ customer_name, name }) => String(customer_name || name) === idOrName) ??
    null
  );
}

export function priceText({ price_mode, fixed_price, peak_price, flat_price, valley_price }: Lead): string {
  if (price_mode === '峰平谷') {
    return `峰 ${peak_price || '-'} / 平 ${flat_price || '-'} / 谷 ${valley_price || '-'}`;
  }
  return fixed_price ? `${fixed_price} 元/kWh` : '';
}

export const usageText = ({ electricity_usage }: Lead): string =>
  electricity_usage ? `${electricity_usage} kWh` : '';

export const leadCopyText = (lead: Lead): string =>
  labelled([
    ['公司：', leadName(lead)],
    ['法人：', lead.legal_person],
    ['电话：', lead.phone],
    ['地址：', lead.address],
    ['地区：', lead.region],
    ['供电所：', lead.power_station],
    ['行业类别：', lead.industry_type],
    ['电量：', usageText(lead)],
    ['签约价格：', priceText(lead)],
    ['入市状态：', leadEntryStatus(lead)],
    ['客户状态：', lead.customer_status],
    ['备注：', lead.last_note],
  ]).join('\n');
