import type { Lead } from '@/records/base/leadTypes';

/** Leads keep their name and entry status in either of two fields. These functions read both. */

type Given = Partial<Lead> | null | undefined;

export const leadName = (lead: Given, otherwise = ''): string =>
  lead?.name || lead?.customer_name || otherwise;

export const leadCustomerStatus = (lead: Given, otherwise = '待跟进'): string =>
  lead?.customer_status || otherwise;

export const leadEntryStatus = (lead: Given, otherwise = '未入市'): string =>
  lead?.entry_status || lead?.market_status || otherwise;

export const LEAD_PRICE_MODES = ['固定价', '峰平谷'] as const;
export type LeadPriceMode = (typeof LEAD_PRICE_MODES)[number];

/** Normalizes a typed name for comparison: no spaces or parentheses, all lowercase. */
export const normName = (name: unknown): string =>
  String(name ?? '')
    .replace(/[\s（）()]/g, '')
    .toLowerCase();
