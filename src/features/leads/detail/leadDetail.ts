import { NoAnswerError } from '@/core/backend/apiClient';
import type { Lead } from '@/records/base/leadTypes';
import { readLead, readLeadList } from '@/records/leads';

import { leadEntryStatus, leadName } from '../rules/nameAndStatus';
import { labelled } from '../actions/copyAndSay';

interface FoundLead {
  /** Null if there is no such lead. */
  lead: Lead | null;
  /** False when the backend hasn't answered: the lead is then a cached one. */
  isReached: boolean;
}

/** Finds a lead by ID or else by name. Fails if it isn't on the phone and the backend doesn't answer. */
export async function findLead(idOrName: string): Promise<FoundLead> {
  if (!idOrName) return { lead: null, isReached: true };
  const found = await readLead(idOrName);
  if (found.lead) return found;
  if (!found.isReached) throw new NoAnswerError();
  const { leads, isWhole } = await readLeadList();
  const lead =
    leads.find(({ id }) => String(id) === idOrName) ??
    leads.find(({ customer_name, name }) => String(customer_name || name) === idOrName) ??
    null;
  return { lead, isReached: isWhole };
}

export function pagePrice({ price_mode, fixed_price, peak_price, flat_price, valley_price }: Lead): string {
  if (price_mode === '峰平谷') {
    return `峰 ${peak_price || '-'} / 平 ${flat_price || '-'} / 谷 ${valley_price || '-'}`;
  }
  return fixed_price ? `${fixed_price} 元/kWh` : '';
}

/** Returns the usage with its unit, which ranges like "1-2万度电" already have. */
export function usageText({ electricity_usage }: Lead): string {
  if (!electricity_usage) return '';
  const usage = String(electricity_usage);
  return /度|kwh/i.test(usage) ? usage : `${usage} kWh`;
}

export const pageAsText = (lead: Lead): string =>
  labelled([
    ['公司：', leadName(lead)],
    ['法人：', lead.legal_person],
    ['电话：', lead.phone],
    ['地址：', lead.address],
    ['地区：', lead.region],
    ['供电所：', lead.power_station],
    ['行业类别：', lead.industry_type],
    ['电量：', usageText(lead)],
    ['签约价格：', pagePrice(lead)],
    ['入市状态：', leadEntryStatus(lead)],
    ['客户状态：', lead.customer_status],
    ['备注：', lead.last_note],
  ]).join('\n');
