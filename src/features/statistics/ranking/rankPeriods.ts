import type { RankData } from './rankData';

export const RANK_PERIOD_ORDER = ['today', 'yesterday', 'week', 'month', 'last_month'] as const;

export type RankPeriod = (typeof RANK_PERIOD_ORDER)[number] | 'custom';

export const RANK_PERIOD_LABEL: Record<RankPeriod, string> = {
  today: '今天',
  yesterday: '昨天',
  week: '本周',
  month: '本月',
  last_month: '上月',
  custom: '自定义',
};

export const PERIOD_OPTIONS = [...RANK_PERIOD_ORDER, 'custom' as const].map((value) => ({
  value,
  label: RANK_PERIOD_LABEL[value],
}));

/** Finds the first other period that has data, asking for one at a time. Failed requests are skipped. */
export async function probeFirstNonEmptyRankPeriod(
  fetchPeriod: (period: RankPeriod) => Promise<RankData | null>,
  current: RankPeriod,
  order: readonly RankPeriod[] = RANK_PERIOD_ORDER,
): Promise<{ period: RankPeriod; data: RankData } | null> {
  for (const period of order) {
    if (period === current) continue;
    const data = await fetchPeriod(period).catch(() => null);
    if (data?.hasData) return { period, data };
  }
  return null;
}
