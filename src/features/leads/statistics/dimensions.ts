import { lookUp, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { getLeadQuotePrice } from '@/records/vocabulary/quotes';
import { normalizeElectricityUsage } from '@/records/vocabulary/usage';
import {
  FOLLOW_UP_TAGS,
  LEAD_CUSTOMER_STATUSES,
  LEAD_ENTRY_STATUSES,
} from '@/records/vocabulary/vocabularies';

import { leadCustomerStatus, leadEntryStatus } from '../rules/nameAndStatus';
import { parseTags } from '../tags/tagText';

/** One row of a distribution. */
export interface StatsDim {
  label: string;
  count: number;
  /** Share in whole percent. */
  pct: number;
  color: string;
}

export type Dimension = 'entry' | 'status' | 'tags' | 'regions' | 'stations' | 'usage' | 'price';

export const STATS_COLORS = {
  primary: '#1890ff',
  green: '#16a34a',
  red: '#dc2626',
  orange: '#ea580c',
  purple: '#7c3aed',
  teal: '#0d9488',
  amber: '#f59e0b',
  gray: '#94a3b8',
  blue: '#3b82f6',
};
const { primary, green, red, orange, purple, teal, amber, gray, blue } = STATS_COLORS;

export const UNFILLED = '未填写';
/** Label of the row that combines all but the largest values. */
export const OTHERS_LABEL = '其它';
const TOP_ROWS = 8;

/** Returns the colour of a label. `index` is its place in order of first appearance. */
type ColorRule = (label: string, index: number) => string;

const byLabel =
  (table: Record<string, string>, otherwise: string): ColorRule =>
  (label) =>
    lookUp(table, label) ?? otherwise;

const CYCLE = [primary, teal, purple, amber, orange, green, blue, red];
const inTurn: ColorRule = (_, index) => CYCLE[index % CYCLE.length]!;

const entryColor = byLabel({ 已入市: green, 未入市: red, 未续约合同: orange, [UNFILLED]: gray }, teal);
const statusColor = byLabel({ 待跟进: amber, 有意向: blue, 无意向: gray }, purple);
const tagColor = byLabel(
  {
    重点跟进: purple,
    已加微信: green,
    已报价: blue,
    待报价: teal,
    需二次拜访: orange,
    联系不上: red,
    已拒绝: gray,
    已签约: green,
  },
  teal,
);

export const percentOf = (count: number, total: number): number =>
  total === 0 ? 0 : Math.round((count / total) * 100);

const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0);

/** Converts counts to rows, largest first. `presets` are included even if 0, and first among equals. */
export function toDims(
  counts: ReadonlyMap<string, number>,
  colorOf: ColorRule,
  presets: readonly string[] = [],
  total = sum([...counts.values()]),
): StatsDim[] {
  return [...new Set([...presets, ...counts.keys()])]
    .map((label, index) => {
      const count = counts.get(label) ?? 0;
      return { label, count, pct: percentOf(count, total), color: colorOf(label, index) };
    })
    .sort((a, b) => b.count - a.count);
}

export function topN(rows: StatsDim[], n: number): StatsDim[] {
  if (rows.length <= n) return rows;
  const counts = rows.map(({ count }) => count);
  const count = sum(counts.slice(n));
  return [
    ...rows.slice(0, n),
    { label: OTHERS_LABEL, count, pct: percentOf(count, sum(counts)), color: gray },
  ];
}

/** In yuan per kWh. */
const PRICE_BUCKETS = [
  { below: 0.2, label: '0.20 以下' },
  { below: 0.3, label: '0.20-0.30' },
  { below: 0.4, label: '0.30-0.40' },
  { below: 0.5, label: '0.40-0.50' },
];

export function priceBucket(lead: Lead): string {
  const price = getLeadQuotePrice(lead);
  if (price === null) return '未报价';
  return PRICE_BUCKETS.find(({ below }) => price < below)?.label ?? '0.50 及以上';
}

/** Prefers the usage text to the number, unlike the list's filter. */
function usageBucket({ electricity_usage, usage_monthly_kwh }: Lead): string {
  const monthly = Number(usage_monthly_kwh) > 0 ? usage_monthly_kwh : '';
  return normalizeElectricityUsage(trimmedText(electricity_usage) || monthly) || UNFILLED;
}

export const customerStatusOf = (lead: Lead): string => leadCustomerStatus(lead, lead.status ?? '');

/** Returns the distributions of the leads. Leads without a tag, region or station aren't counted there. */
export function dimensionsOf(leads: readonly Lead[]): Record<Dimension, StatsDim[]> {
  function count(labelsOf: (lead: Lead) => string | string[]): Map<string, number> {
    const counts = new Map<string, number>();
    for (const label of leads.flatMap(labelsOf)) if (label) counts.set(label, (counts.get(label) ?? 0) + 1);
    return counts;
  }
  const entries = count((lead) => trimmedText(leadEntryStatus(lead, '')) || UNFILLED);
  const statuses = count((lead) => trimmedText(customerStatusOf(lead)) || '待跟进');
  const tags = count((lead) => parseTags(lead.follow_up_tag));
  const regions = count((lead) => trimmedText(lead.region));
  const stations = count((lead) => trimmedText(lead.power_station));
  return {
    entry: toDims(entries, entryColor, [...LEAD_ENTRY_STATUSES, UNFILLED]),
    status: toDims(statuses, statusColor, LEAD_CUSTOMER_STATUSES),
    tags: toDims(tags, tagColor, FOLLOW_UP_TAGS).filter((row) => row.count > 0),
    regions: topN(toDims(regions, inTurn), TOP_ROWS),
    stations: topN(toDims(stations, inTurn), TOP_ROWS),
    usage: toDims(count(usageBucket), inTurn),
    price: toDims(count(priceBucket), inTurn),
  };
}
