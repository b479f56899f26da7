import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnNetworkBack, useOnNewDay } from '@/core/navigation/focus';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { handOverFilter, type StatsFilterHandover } from '@/features/customers';
import { FailureBanner, StaleDataBanner } from '@/records/base/answers/Unanswered';
import {
  Badge,
  Banner,
  hues,
  Loading,
  radius,
  Screen,
  ScreenHeader,
  Segmented,
  space,
  useScreenFocus,
} from '@/ui';

import { PeriodChip } from '../PeriodChip';
import { type DetailRange, RANGE_LABELS } from './detailRanges';
import { DetailStats } from './DetailStats';
import { StatCard } from './StatCard';
import { type StatsMode, unknownCards } from './statCards';

const MODES = [
  { value: 'formal', label: '正式客户' },
  { value: 'outcall', label: '线索客户' },
] as const;

const DEGRADED_NOTICE =
  '离线 / 未登录：统计范围按本机账号已有归属信息收敛（普通用户仅本小组）；归属信息缺失时维持原全量，不会合并范围外数据。';

export function CustomerStatsDetailScreen() {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  const isFocused = useScreenFocus();
  const [stats] = useState(() => new DetailStats());
  const { counted, isDegraded, isCounting } = useWatched(stats);
  const [mode, setMode] = useState<StatsMode>('formal');
  const [range, setRange] = useState<DetailRange>('all');

  const load = () => stats.load(mode, range);
  useEffect(() => {
    if (isFocused) void stats.load(mode, range);
  }, [isFocused, stats, mode, range]);
  useOnNetworkBack(() => (counted?.isWhole && !isDegraded) || stats.renew(mode, range));
  useOnNewDay(load);
  const isUnknown = !counted && !isCounting;

  const openCustomers = (handover: StatsFilterHandover) =>
    handOverFilter(handover).then(
      () => router.push('/customer'),
      (error: unknown) => console.error('Failed to set filter params:', error),
    );

  return (
    <Screen>
      <ScreenHeader title="客户统计详情" onBack={back} />
      <ScrollView contentContainerStyle={styles.page}>
        <View style={styles.range}>
          <PeriodChip labels={RANGE_LABELS} value={range} onChange={setRange} />
          <View>
            {(counted || isUnknown) && (
              <Badge
                label={`共 ${counted?.total ?? UNKNOWN_FIGURE} 位客户`}
                bg={hues.primary.tint}
                text={hues.primary.strong}
              />
            )}
          </View>
        </View>
        <Segmented options={MODES} value={mode} onChange={setMode} />
        {isCounting && <Loading size="small" text="正在统计…" />}
        {isDegraded && (
          <View style={styles.notice}>
            <Banner tone="warning" text={DEGRADED_NOTICE} />
          </View>
        )}
        {isUnknown && <FailureBanner inset onRetry={load} />}
        {counted?.isWhole === false && <StaleDataBanner inset onRetry={load} busy={isCounting} />}
        {(isUnknown ? unknownCards(mode) : (counted?.cards ?? [])).map((card) => (
          <StatCard key={card.title} card={card} onOpen={openCustomers} />
        ))}
      </ScrollView>
    </Screen>
  );
}

const styles = StyleSheet.create({
  page: { padding: space.l, paddingTop: space.s, gap: space.m },
  notice: { borderRadius: radius.field, overflow: 'hidden' },
  range: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
});
