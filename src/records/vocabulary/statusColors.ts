import { lookUp, trimmedText } from '@/records/base/fields';
import type { ColorPair } from '@/ui/basics/theme';

/** Colours of the statuses in `vocabularies.ts`, with a separate set for each kind of place that shows them. */
type Status = string | null | undefined;

const pair = (bg: string, text: string): ColorPair => ({ bg, text });

const find = <Value>(table: Readonly<Record<string, Value>>, status: Status): Value | undefined =>
  lookUp(table, trimmedText(status));

const GREY = pair('#f3f4f6', '#6b7280');

/** Returns an unsigned 32-bit hash, which selects the colour of a free text. */
export function textHash(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index++)
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) >>> 0;
  return hash;
}

/** Returns colours for a text without fixed ones, with a hue that is the same on every device. */
function hashColors(status: string): ColorPair {
  const hue = textHash(status) % 360;
  return pair(`hsl(${hue}, 70%, 94%)`, `hsl(${hue}, 65%, 34%)`);
}

function badgeColors(table: Readonly<Record<string, ColorPair>>, status: Status): ColorPair {
  const text = trimmedText(status);
  return text ? (lookUp(table, text) ?? hashColors(text)) : GREY;
}

const STATUS_BADGES: Readonly<Record<string, ColorPair>> = {
  待跟进: pair('#eff6ff', '#2563eb'),
  有意向: pair('#ecfdf5', '#059669'),
  无意向: pair('#fef2f2', '#dc2626'),
  已拒绝: pair('#fef2f2', '#dc2626'),
  联系不上: pair('#f3f4f6', '#6b7280'),
  客户暂无意向: pair('#f3f4f6', '#4b5563'),
  已签约其他售电公司: pair('#fff1f0', '#cf1322'),
  竞品已签约: pair('#fff1f0', '#cf1322'),
  我方已签约: pair('#ecfdf5', '#047857'),
  已报价待回复: pair('#fffbeb', '#b45309'),
  需要二次拜访: pair('#f5f3ff', '#6d28d9'),
  到期未续约: pair('#fef2f2', '#b91c1c'),
  已入室: pair('#ecfeff', '#0e7490'),
  跟进中: pair('#eff6ff', '#1d4ed8'),
  已成交: pair('#ecfdf5', '#047857'),
  已签约: pair('#ecfdf5', '#047857'),
  未续约合同: pair('#fef2f2', '#b91c1c'),
  已和其他售电公司签约: pair('#fef2f2', '#dc2626'),
  '1.1倍价格执行': pair('#fffbeb', '#d97706'),
  '1.1倍价格就行': pair('#fffbeb', '#d97706'),
};

/** Returns the colours for badges of leads and of duplicates. */
export const getCustomerStatusColor = (status: Status): ColorPair => badgeColors(STATUS_BADGES, status);

const ENTRY_BADGES: Readonly<Record<string, ColorPair>> = {
  未入市: pair('#f3f4f6', '#6b7280'),
  已入市: pair('#ecfdf5', '#059669'),
  已和其他售电公司签约: pair('#fef2f2', '#dc2626'),
  '1.1倍价格执行': pair('#fffbeb', '#d97706'),
  '1.1倍价格就行': pair('#fffbeb', '#d97706'),
  未续约合同: pair('#fef2f2', '#b91c1c'),
};

export const getEntryStatusColor = (status: Status): ColorPair => badgeColors(ENTRY_BADGES, status);

/** Colours of map markers. The map pages get the whole table. */
export const MAP_STATUS_COLORS: Readonly<Record<string, string>> = {
  待跟进: '#F59E0B',
  有意向: '#06B6D4',
  我方已签约: '#10B981',
  竞品已签约: '#8B5CF6',
  无意向: '#9CA3AF',
  到期未续约: '#EF4444',
  跟进中: '#3B82F6',
  已签约: '#10B981',
  暂存: '#64748B',
  draft: '#64748B',
};

export const getMapStatusColor = (status: Status): string => find(MAP_STATUS_COLORS, status) ?? '#6B7280';

const statusBadgeColors: Readonly<Record<string, ColorPair>> = {
  待跟进: pair('#DBEAFE', '#2563EB'),
  有意向: pair('#FEF9C3', '#CA8A04'),
  我方已签约: pair('#DCFCE7', '#16A34A'),
  竞品已签约: pair('#FEE2E2', '#DC2626'),
  无意向: pair('#F3F4F6', '#6B7280'),
  到期未续约: pair('#FFEDD5', '#EA580C'),
  暂存: pair('#FEE2E2', '#DC2626'),
  draft: pair('#FEE2E2', '#DC2626'),
};

/** Returns the colours for badges of the customer list and the customer's page. */
export const getCustomerBadgeColor = (status: Status): ColorPair => find(statusBadgeColors, status) ?? GREY;

const STATS_TILES: Readonly<Record<string, string>> = {
  待跟进: '#1890FF',
  有意向: '#FAAD14',
  我方已签约: '#52C41A',
  竞品已签约: '#EF4444',
  无意向: '#8C8C8C',
  到期未续约: '#FA8C16',
};

/** Returns the colour for tiles of the statistics tab. */
export const getStatsTileColor = (status: Status): string => find(STATS_TILES, status) ?? '#6B7280';

const STATS_VISITS: Readonly<Record<string, ColorPair>> = {
  有意向: pair('#F0FDF4', '#52C41A'),
  无意向: pair('#FEF2F2', '#EF4444'),
  我方已签约: pair('#EFF6FF', '#1890FF'),
  已签约: pair('#EFF6FF', '#1890FF'),
  待跟进: pair('#FEFCE8', '#EAB308'),
};

/** Returns the colours for visit lines of the statistics tab. */
export const getStatsVisitColor = (status: Status): ColorPair =>
  find(STATS_VISITS, status) ?? pair('#FFF7ED', '#EA580C');

const FOLLOWUP_RECORD_BADGES: Readonly<Record<string, ColorPair>> = {
  待跟进: pair('#F3F4F6', '#4B5563'),
  有意向: pair('#F0FDF4', '#16A34A'),
  无意向: pair('#FEF2F2', '#DC2626'),
};

/** Returns the colours for badges of the follow-up records. */
export const getFollowupRecordStatusColor = (status: Status): ColorPair =>
  find(FOLLOWUP_RECORD_BADGES, status) ?? GREY;

/** Colours on the page of a lead, whatever its status. */
export const LEAD_PAGE_STATUS_COLOR = pair('#EFF6FF', '#2563EB');
