import { changedFields, type FilledForm } from '@/records/base/changes';
import { LEAD_FIELDS_TOGETHER } from '@/records/base/leadFields';
import type { Lead } from '@/records/base/leadTypes';
import { leadMonthlyKwh, normalizeElectricityUsage, readPositive } from '@/records/vocabulary/usage';

import { leadCustomerStatus, leadEntryStatus, leadName } from '../rules/nameAndStatus';
import { parseTags, serializeTags } from '../tags/tagText';
import { type TextName, TEXTS } from './texts';

const WAN = 10_000;

type FormPeriod = '月' | '年';

const rounded = (figure: number, decimals: number) => String(Number(figure.toFixed(decimals)));

/**
 * Returns the usage for the form, which has no quarterly usage: that is shown per month, as is usage with
 * only a monthly figure.
 */
function usageOf(lead: Lead | null): { usageNumber: string; usagePeriod: FormPeriod } {
  if (!lead) return { usageNumber: '', usagePeriod: '年' };
  const raw = lead.usage_period === '季度' ? 0 : readPositive(lead.usage_raw_kwh);
  const kwh = raw || leadMonthlyKwh(lead);
  return {
    usageNumber: kwh ? rounded(kwh / WAN, 4) : '',
    usagePeriod: lead.usage_period === '年' && (raw || !kwh) ? '年' : '月',
  };
}

/** Returns the form's values for a lead, or for a new one. */
export function formOf(lead: Lead | null) {
  const text = (field: keyof Lead) => String(lead?.[field] ?? '');
  const texts = Object.keys(TEXTS).map((name) => [name, text(name)]);
  return {
    ...(Object.fromEntries(texts) as Record<TextName, string>),
    name: leadName(lead),
    region: text('region'),
    electricity_usage: text('electricity_usage'),
    ...usageOf(lead),
    price_mode: lead?.price_mode || '固定价',
    fixed_price: text('fixed_price'),
    peak_price: text('peak_price'),
    valley_price: text('valley_price'),
    flat_price: text('flat_price'),
    customer_status: leadCustomerStatus(lead),
    entry_status: leadEntryStatus(lead),
    tags: parseTags(lead?.follow_up_tag),
  };
}

export type LeadForm = ReturnType<typeof formOf>;

/** Names of the form's fields that make sense only together. */
export const FORM_FIELDS_TOGETHER: readonly (readonly (keyof LeadForm)[])[] = [
  ['electricity_usage', 'usageNumber', 'usagePeriod'],
  ['price_mode', 'fixed_price', 'peak_price', 'flat_price', 'valley_price'],
];

type TypedUsage = Pick<LeadForm, 'usageNumber' | 'usagePeriod'>;

/** Converts the typed usage to kWh; null unless it is a number above 0. */
function figuresOf({ usageNumber, usagePeriod }: TypedUsage): { raw: number; monthly: number } | null {
  // Removes the rounding error of a product like 1.1 × 10000.
  const raw = Number((readPositive(usageNumber) * WAN).toPrecision(15));
  return raw ? { raw, monthly: usagePeriod === '年' ? raw / 12 : raw } : null;
}

/** Returns the changes for a typed number or a chosen period, including the usage range that results. */
export function applyUsageNum(form: LeadForm, changes: Partial<TypedUsage>): Partial<LeadForm> {
  const figures = figuresOf({ ...form, ...changes });
  return figures ? { ...changes, electricity_usage: normalizeElectricityUsage(figures.monthly) } : changes;
}

/** Returns the changes for a chosen usage range. A new one clears the exact number, which lists prefer. */
export const usageRangeChanges = (form: LeadForm, electricity_usage: string): Partial<LeadForm> =>
  electricity_usage === form.electricity_usage ? {} : { electricity_usage, usageNumber: '' };

/** Describes the yearly and monthly usage; empty without a valid number. */
export function usageSummary(form: TypedUsage): string {
  const monthly = (figuresOf(form)?.monthly ?? 0) / WAN;
  return monthly ? `年体量 ${rounded(monthly * 12, 2)} 万度 · 月均 ${rounded(monthly, 2)} 万度` : '';
}

/** Returns the whole form as the fields of a stored lead. */
export function recordOf({ usageNumber, usagePeriod, tags, ...texts }: LeadForm) {
  const figures = figuresOf({ usageNumber, usagePeriod });
  return {
    ...texts,
    usage_period: figures ? usagePeriod : '',
    usage_raw_kwh: figures?.raw ?? null,
    usage_monthly_kwh: figures?.monthly ?? null,
    follow_up_tag: serializeTags(tags),
  } satisfies Partial<Lead>;
}

/** Returns the fields that the user has changed in the form of a stored lead. */
export const changesIn = ({ form, baseline }: FilledForm<LeadForm>): Partial<Lead> =>
  changedFields<Partial<Lead>>(recordOf(form), recordOf(baseline), LEAD_FIELDS_TOGETHER);

export const hasUnsavedChanges = (filled: FilledForm<LeadForm>): boolean =>
  Object.keys(changesIn(filled)).length > 0;

type Read = (lead: Partial<Lead>) => string[];
const TOLD: readonly [field: string, label: string, read: Read][] = [
  ['customer_status', '客户状态', (lead) => [leadCustomerStatus(lead, '')]],
  ['entry_status', '入市状态', (lead) => [leadEntryStatus(lead, '')]],
  ['follow_up_tag', '跟进标签', (lead) => parseTags(lead.follow_up_tag)],
];

/** Describes the changes to statuses and tags for the lead's history; empty if there are none. */
export function describeStatusChanges(lead: Lead, changes: Partial<Lead>): string {
  const told = (values: string[]) => values.join('、') || '(空)';
  return TOLD.filter(([field]) => field in changes)
    .map(([, label, read]) => `${label}: ${told(read(lead))} → ${told(read(changes))}`)
    .join('；');
}
