import type { Lead } from '@/records/base/leadTypes';

/** What a lead is called and where it stands, whichever of its twin fields says so. */

type Given = Partial<Lead> | null | undefined;

export const leadName = (lead: Given, otherwise = ''): string =>
  lead?.name || lead?.customer_name || otherwise;

export const leadCustomerStatus = (lead: Given, otherwise = '待跟进'): string =>
  lead?.customer_status || otherwise;

export const leadEntryStatus = (lead: Given, otherwise = '未入市'): string =>
  lead?.entry_status || lead?.market_status || otherwise;

export const LEAD_PRICE_MODES = ['固定价', '峰平谷'] as const;
export type LeadPriceMode = (typeof LEAD_PRICE_MODES)[number];

/** For comparing typed names: blanks, brackets and the case of letters make no difference. */
export const normName = (name: unknown): string =>
  String(name ?? '')
    .replace(/[\s（）()]/g, '')
    .toLowerCase();
