import { isInWindow, periodWindow } from '@/core/lib/dayWindows';
import { dayOf } from '@/records/base/times';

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

/** Day keys, both included. With either empty there are no bounds. */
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

/** By the day on this phone, whatever zone the time was stored in. */
export const inRange = (time: unknown, start: string, end: string): boolean =>
  !start || !end || isInWindow(dayOf(time), [start, end]);
