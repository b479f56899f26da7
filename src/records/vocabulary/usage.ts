import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';

import { ELECTRICITY_USAGE_OPTIONS } from './vocabularies';

/** Monthly electricity usage: typed in many forms, kept in kWh (度), shown in 度 or 万度 (10,000 kWh). */

type Value = string | number | null | undefined;
type UsagePeriod = '月' | '季度' | '年';

type LeadUsage = Pick<
  Partial<Lead>,
  'electricity_usage' | 'usage_raw_kwh' | 'usage_monthly_kwh' | 'usage_period'
>;

const WAN = 10_000;

/**
 * The lower end of each bucket, in 万度. Figures in a gap between two buckets belong to the lower one. So do 20,
 * 30 and 120, which are part of two labels.
 */
const BUCKETS = [
  { from: 120, belongsBelow: true, label: '120万度电以上' },
  { from: 90, label: '90-120万度电' },
  { from: 30, belongsBelow: true, label: '30-80万度电' },
  { from: 20, belongsBelow: true, label: '20-30万度电' },
  { from: 16, label: '16-20万度电' },
  { from: 11, label: '11-15万度电' },
  { from: 6, label: '6-10万度电' },
  { from: 3, label: '3-5万度电' },
  { from: 1, label: '1-2万度电' },
];

const withoutSeparators = (text: string): string => text.replace(/[,，\s]/g, '');

/** Parses the whole text as a number; returns NaN when it isn't one. */
const readNumber = (text: string): number =>
  /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) ? Number(text) : Number.NaN;

/** Returns 0 for anything that isn't a positive number. */
export function readPositive(value: Value): number {
  const number = readNumber(withoutSeparators(trimmedText(value)));
  return number > 0 && Number.isFinite(number) ? number : 0;
}

const isPlainDecimal = (text: string): boolean => /^\d+(\.\d+)?$/.test(text);

/** Formats 5000 as "5000 度" and 12345 as "1.23 万度". */
export const formatKwh = (kwh: number): string =>
  kwh < WAN ? `${Math.round(kwh)} 度` : `${Math.round(kwh / 100) / 100} 万度`;

function bucketOf(kwh: number): string {
  const wan = kwh / WAN;
  const bucket = BUCKETS.find(({ from, belongsBelow }) => (belongsBelow ? wan > from : wan >= from));
  return bucket?.label ?? '1万度以下';
}

/** Returns the bucket of a monthly usage, or the trimmed text when it isn't a number. */
export function normalizeElectricityUsage(usage: Value): string {
  const text = trimmedText(usage);
  if (ELECTRICITY_USAGE_OPTIONS.includes(text)) return text;
  const kwh = readPositive(withoutSeparators(text).replace(/(kwh|度电|度)$/i, ''));
  return kwh ? bucketOf(kwh) : text;
}

/** Formats a usage as it was entered. */
export function formatLeadElectricityUsage(usage: Value): string {
  const text = trimmedText(usage);
  if (ELECTRICITY_USAGE_OPTIONS.includes(text)) return text;
  if (/[万度亿]/.test(text)) return text.replace(/\s*kwh$/i, '').trim();
  if (/kwh/i.test(text)) return text;
  const kwh = readPositive(text);
  return kwh ? formatKwh(kwh) : text;
}

const MONTHS: Readonly<Record<UsagePeriod, number>> = { 月: 1, 季度: 3, 年: 12 };

/** Returns a lead's monthly usage in kWh; 0 when unknown. */
export function leadMonthlyKwh(lead: LeadUsage): number {
  const period = lead.usage_period;
  const months = period === '年' || period === '季度' ? MONTHS[period] : 1;
  return readPositive(lead.usage_monthly_kwh) || readPositive(lead.usage_raw_kwh) / months;
}

/**
 * Returns the bucket by which a lead is filtered and counted: that of its monthly usage, or else its own text.
 */
export const leadUsageBucket = (lead: LeadUsage): string =>
  normalizeElectricityUsage(leadMonthlyKwh(lead) || lead.electricity_usage);

/** Formats a lead's monthly usage. */
export function formatLeadUsageWan(lead: LeadUsage | null | undefined): string {
  if (!lead) return '';
  const monthly = leadMonthlyKwh(lead);
  if (monthly) return formatKwh(monthly);
  const text = trimmedText(lead.electricity_usage);
  const plain = withoutSeparators(text);
  return isPlainDecimal(plain) ? formatKwh(Number(plain)) : formatLeadElectricityUsage(text);
}

/** A lead's usage as stored by an import. */
interface LeadUsageFigures {
  /** A bucket, or the original text when it isn't a number. */
  tier: string;
  period: UsagePeriod | '';
  rawKwh: number | null;
  monthlyKwh: number | null;
}

const PERIOD_WORDS: readonly (readonly [UsagePeriod, readonly string[]])[] = [
  ['年', ['年', '全年', '一年', '年度', 'annual', 'year', 'y', '12个月']],
  ['季度', ['季', '季度', '季报', 'quarter', 'q', '3个月']],
  ['月', ['月', '月度', '每月', '单月', 'month', 'monthly', 'm', '1个月']],
];

function readPeriod(text: Value): UsagePeriod | undefined {
  const word = trimmedText(text).toLowerCase().replace(/\s/g, '');
  return PERIOD_WORDS.find(([, words]) => words.includes(word))?.[0];
}

/** Reads a spreadsheet cell that begins with a number: "1.2万" → 12000, "5000度" → 5000 */
function readKwhCell(cell: Value): number {
  const [, digits, rest = ''] = /^(\d+(?:\.\d+)?)(.*)$/.exec(withoutSeparators(trimmedText(cell))) ?? [];
  if (!digits) return 0;
  // Using an exponent instead of a multiplication avoids rounding errors.
  if (rest.includes('万')) return Number(`${digits}e4`);
  return Number(rest.includes('亿') ? `${digits}e8` : digits);
}

function figures(rawKwh: number, period: UsagePeriod): LeadUsageFigures {
  const monthlyKwh = rawKwh / MONTHS[period];
  return { tier: normalizeElectricityUsage(monthlyKwh), period, rawKwh, monthlyKwh };
}

/** Converts the usage cells of an imported lead; returns null when they contain no usage. */
export function normalizeLeadUsageClient(cells: {
  monthKwh?: Value;
  yearKwh?: Value;
  periodRaw?: Value;
  /** The only usage column of older spreadsheets. */
  legacy?: Value;
}): LeadUsageFigures | null {
  const monthly = readKwhCell(cells.monthKwh);
  if (monthly) return figures(monthly, '月');
  const yearly = readKwhCell(cells.yearKwh);
  if (yearly) return figures(yearly, '年');

  const text = trimmedText(cells.legacy);
  if (!text) return null;
  const raw = isPlainDecimal(withoutSeparators(text)) ? readKwhCell(text) : 0;
  return raw
    ? figures(raw, readPeriod(cells.periodRaw) ?? '月')
    : { tier: text, period: '', rawKwh: null, monthlyKwh: null };
}
