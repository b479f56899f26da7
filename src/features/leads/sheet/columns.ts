import { amountCell } from '@/core/exchange/spreadsheet';
import { trimmedText } from '@/records/base/fields';
import { leadColumns, type SheetFieldName } from '@/records/base/leadFields';
import type { Lead } from '@/records/base/leadTypes';
import { readPositive as usageNum } from '@/records/vocabulary/usage';

import type { LeadPriceMode } from '../rules/nameAndStatus';

/** The columns of the lead spreadsheet as the export writes them and the import finds them again. */

export type Column = (typeof leadColumns)[number];

export const normalizePriceModeClient = (text: unknown): LeadPriceMode =>
  /峰平谷|峰谷|分时|tou|peak_valley/i.test(trimmedText(text)) ? '峰平谷' : '固定价';

const whole = (kwh: number) => (kwh > 0 ? String(Math.round(kwh)) : '');

/** Returns the yearly usage. Only one usage column is filled, which tells the import the period. */
const yearlyCell = (lead: Lead) => (lead.usage_period === '年' ? whole(usageNum(lead.usage_raw_kwh)) : '');
const monthlyCell = (lead: Lead) =>
  lead.usage_period === '年'
    ? ''
    : whole(
        usageNum(lead.usage_monthly_kwh) || usageNum(lead.usage_raw_kwh) || usageNum(lead.electricity_usage),
      );

/** Other sources of a cell: fields to try when its own is empty, or a function that replaces it. */
const FURTHER: Partial<Record<SheetFieldName, readonly string[] | ((lead: Lead) => string)>> = {
  customer_name: ['name'],
  contact_person: ['contact_name'],
  phone: ['contact_phone'],
  latitude: ['lat'],
  longitude: ['lng'],
  last_note: ['remark', 'followup_notes'],
  entry_status: ['market_status'],
  usage_monthly_kwh: monthlyCell,
  usage_raw_kwh: yearlyCell,
  price_mode: (lead) => normalizePriceModeClient(lead.price_mode),
  owner_name: ['created_by'],
};

export function exportCell(lead: Lead, { name, kind }: Column): string | number {
  const further = FURTHER[name] ?? [];
  const texts =
    typeof further === 'function'
      ? [further(lead)]
      : [name, ...further].map((field) => trimmedText(lead[field]));
  const text = texts.find(Boolean) ?? '';
  return kind === 'figure' || kind === 'amount' ? amountCell(text) : text;
}

/** Import keys of columns that don't use their heading as the key. */
const KEYS: Partial<Record<SheetFieldName, string>> = {
  usage_monthly_kwh: 'usage_monthly_kwh',
  usage_raw_kwh: 'usage_yearly_kwh',
};

export const keyOf = ({ name, heading }: Column): string => KEYS[name] ?? heading;

const KEY_OF_HEADING = new Map(
  leadColumns.flatMap((column) =>
    [column.heading, ...column.aliases.split(' ')].map((text) => [text, keyOf(column)]),
  ),
);

/** Returns the import key of a header. An unknown header is its own key. */
export function normalizeHeader(header: string): string {
  const text = header.replace(/\s/g, '');
  return KEY_OF_HEADING.get(text) ?? text;
}
