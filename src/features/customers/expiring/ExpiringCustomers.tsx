import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { DEFAULT_WARNING_CONFIG, loadWarningConfig } from '@/features/reminders';
import { StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  type ChipOption,
  ChipRow,
  colors,
  EmptyState,
  expiryColors,
  hues,
  Icon,
  List,
  Loading,
  MIN_TOUCH_SIZE,
  radius,
  RefreshControl,
  Screen,
  ScreenHeader,
  Segmented,
  type SegmentedOption,
  showAlert,
  space,
  StatTile,
  Text,
  Touchable,
} from '@/ui';

import { ExpiringCard } from './ExpiringCard';
import {
  countWarnings,
  type ExpiringEntry,
  type ExpiryKind,
  filterEntries,
  loadExpiring,
  type Period,
  type WarningDays,
} from './expiry';

const KINDS: readonly ChipOption<ExpiryKind>[] = [
  { value: 'all', label: '全部' },
  { value: 'renewal', label: '续约到期', icon: 'calendar-days' },
  { value: 'contract', label: '合同到期', icon: 'file-contract' },
];
const PERIODS: readonly SegmentedOption<Period>[] = [
  { value: '30days', label: '30 天' },
  { value: '60days', label: '60 天' },
  { value: '90days', label: '90 天' },
  { value: 'all', label: '全部' },
];

const FAILURE = '加载客户数据失败';

function showFailure(error: unknown) {
  console.error('加载客户失败:', error);
  showAlert('错误', FAILURE);
}

async function loadWarningConfigFromStore(): Promise<WarningDays> {
  const { renewalDays, contractDays } = await loadWarningConfig();
  return {
    renewalDays: renewalDays || DEFAULT_WARNING_CONFIG.renewalDays,
    contractDays: contractDays || DEFAULT_WARNING_CONFIG.contractDays,
  };
}

/** Customers whose renewal or contract end has passed or comes soon. */
export function ExpiringCustomers() {
  const router = useSafeRouter();
  const back = useNetBack('/');
  const { data, running, hasFailed, reload, refresh } = useFocusLoad(loadExpiring, showFailure);
  useOnDataOutdated(reload);
  const entries = data?.entries ?? null;
  const warning = useFocusLoad(loadWarningConfigFromStore, (error) =>
    console.error('加载预警配置失败:', error),
  );
  const days = warning.data ?? DEFAULT_WARNING_CONFIG;
  const [kind, setKind] = useState<ExpiryKind>('all');
  const [period, setPeriod] = useState<Period>('90days');

  const openSettings = () => router.push('/contract-warning-settings');
  const openCustomer = (id: string) => router.push('/customer-edit', { id });
  const renderCustomer = ({ item }: { item: ExpiringEntry }) => (
    <ExpiringCard entry={item} onPress={openCustomer} />
  );
  const isRefreshing = running === 'refresh';

  return (
    <Screen>
      <ScreenHeader
        title="即将到期客户"
        onBack={back}
        actions={[
          { label: '预警设置', icon: 'sliders', onPress: openSettings },
          { label: '刷新', icon: 'rotate', busy: isRefreshing, onPress: refresh },
        ]}
      />
      <List
        data={filterEntries(entries ?? [], kind, period)}
        keyExtractor={({ id }) => id}
        renderItem={renderCustomer}
        initialNumToRender={5}
        refreshControl={<RefreshControl refreshing={isRefreshing} onRefresh={refresh} />}
        contentContainerStyle={styles.rows}
        ListHeaderComponent={
          <View style={styles.head}>
            {data && (hasFailed || !data.isWhole) && (
              <StaleDataBanner inset onRetry={refresh} busy={isRefreshing} />
            )}
            <WarningBar days={days} onPress={openSettings} />
            <Counters entries={entries} days={days} />
            <ChipRow options={KINDS} value={kind} onChange={setKind} />
            <Segmented options={PERIODS} value={period} onChange={setPeriod} />
          </View>
        }
        ListEmptyComponent={
          entries ? (
            <EmptyState
              icon="calendar-check"
              title="暂无即将到期客户"
              hint="已到期或即将到期的客户会显示在这里"
            />
          ) : running ? (
            <Loading />
          ) : (
            <EmptyState
              icon="triangle-exclamation"
              title={FAILURE}
              action={{ label: '重试', onPress: reload }}
            />
          )
        }
      />
    </Screen>
  );
}

function WarningBar({ days, onPress }: { days: WarningDays; onPress: () => void }) {
  return (
    <Touchable onPress={onPress} style={styles.warning}>
      <Icon name="bell" size={14} color={hues.warning.bright} />
      <Text variant="small" color={hues.warning.strong} style={styles.warningText}>
        {`续约提前 ${days.renewalDays} 天 · 合同提前 ${days.contractDays} 天提醒`}
      </Text>
      <Text variant="small" strong color={hues.primary.strong}>
        修改
      </Text>
      <Icon name="chevron-right" size={12} color={hues.primary.strong} />
    </Touchable>
  );
}

/** Counts all entries, ignoring the filters. Shows dashes until they are loaded. */
function Counters({ entries, days }: { entries: readonly ExpiringEntry[] | null; days: WarningDays }) {
  const counts = entries && countWarnings(entries, days);
  return (
    <View style={styles.counters}>
      <StatTile label="续约预警" value={counts?.renewal ?? '-'} />
      <StatTile label="合同预警" value={counts?.contract ?? '-'} />
      <StatTile label="3天内紧急" value={counts?.urgent ?? '-'} color={expiryColors(0).text} />
      <StatTile label="已过期" value={counts?.expired ?? '-'} color={expiryColors(-1).text} />
    </View>
  );
}

const styles = StyleSheet.create({
  rows: { flexGrow: 1, gap: space.m, padding: space.l },
  head: { gap: space.s },
  warning: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.m,
    borderRadius: radius.field,
    backgroundColor: hues.warning.tint,
  },
  warningText: { flex: 1, marginLeft: space.xs },
  counters: {
    flexDirection: 'row',
    borderRadius: radius.card,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
});
