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

/** A lead has its figure in one of the two usage columns, so that an import finds its period again. */
const yearlyCell = (lead: Lead) => (lead.usage_period === '年' ? whole(usageNum(lead.usage_raw_kwh)) : '');
const monthlyCell = (lead: Lead) =>
  lead.usage_period === '年'
    ? ''
    : whole(
        usageNum(lead.usage_monthly_kwh) || usageNum(lead.usage_raw_kwh) || usageNum(lead.electricity_usage),
      );

/** Cells that tell more than their field: where it is empty, the first of these that isn't, or what a rule makes. */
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

/** What the import calls the columns that it doesn't call by their heading. */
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

/** A header that the layout does not know is its own key. */
export function normalizeHeader(header: string): string {
  const text = header.replace(/\s/g, '');
  return KEY_OF_HEADING.get(text) ?? text;
}
