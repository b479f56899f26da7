import { type DayWindow, periodWindow } from '@/core/lib/dayWindows';

/** The periods of the statistics tab, with their labels and in the order in which they are offered. */

export const STATUS_PERIODS = {
  all: '全部',
  year: '本年',
  month: '本月',
  last_month: '上月',
  week: '本周',
  today: '今天',
  yesterday: '昨天',
};

export const VISIT_PERIODS = {
  yesterday: '昨天',
  today: '今天',
  week: '本周',
  month: '本月',
  last_month: '上月',
  custom: '自定义',
};

export type StatusPeriod = keyof typeof STATUS_PERIODS;
export type VisitPeriod = keyof typeof VISIT_PERIODS;

export interface VisitSpan {
  period: VisitPeriod;
  /** Day keys, for the custom period only; the end is never before the start. */
  customStart: string;
  customEnd: string;
}

const daysOf = (period: Exclude<StatusPeriod, 'all'>) =>
  periodWindow(period === 'last_month' ? 'lastMonth' : period);

/** Returns the first and last day of the span, as of today. */
export const rangeFor = ({ period, customStart, customEnd }: VisitSpan): [string, string] =>
  period === 'custom' ? [customStart, customEnd] : daysOf(period);

/** Returns the days of a period; null for "全部", which also counts records without a date. */
export const statusDays = (period: StatusPeriod): DayWindow | null =>
  period === 'all' ? null : daysOf(period);

/** Formats a day as "3/8". */
export const shortDay = (day: string): string => day.split('-').slice(1).map(Number).join('/');

/** Formats the days of a span as "12/14 ~ 12/17". */
export const describeVisitPeriod = (span: VisitSpan): string => rangeFor(span).map(shortDay).join(' ~ ');

/** Returns the period's name for shared texts and pictures. */
export const getPeriodLabel = (period: VisitPeriod): string =>
  period === 'today' ? '今日' : period === 'yesterday' ? '昨日' : VISIT_PERIODS[period];

/** Formats the dates of a span: one day for today and yesterday, otherwise the first and the last. */
export function rangeText(span: VisitSpan, write: (day: string) => string): string {
  const [first, last] = rangeFor(span).map(write);
  return span.period === 'today' || span.period === 'yesterday' ? first! : `${first} 至 ${last}`;
}
