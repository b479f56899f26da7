import { periodWindow, timeTest } from '@/core/lib/dayWindows';

export const RANGE_LABELS = {
  all: '全部',
  today: '今日',
  yesterday: '昨日',
  week: '本周',
  month: '本月',
  last_month: '上月',
  year: '本年',
  custom: '自定义',
};

export type RangeKey = keyof typeof RANGE_LABELS;

/** First and last day as YYYY-MM-DD, both included. If either is empty, the range is unlimited. */
export interface StatsRange {
  start: string;
  end: string;
}

export function resolveStatsRange(key: RangeKey, customStart: string, customEnd: string): StatsRange {
  if (key === 'all') return { start: '', end: '' };
  if (key === 'custom') return { start: customStart, end: customEnd };
  const [start, end] = periodWindow(key === 'last_month' ? 'lastMonth' : key);
  return { start, end };
}

export const rangeLabel = (key: RangeKey, customStart: string, customEnd: string): string =>
  key === 'custom' && customStart && customEnd ? `${customStart} ~ ${customEnd}` : RANGE_LABELS[key];

/** Returns a test for whether a time is in the range, by local day. */
export const inRange = ({ start, end }: StatsRange): ((time: unknown) => boolean) =>
  start && end ? timeTest([start, end]) : () => true;
