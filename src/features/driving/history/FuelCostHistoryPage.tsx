import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useNetBack } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  ChipRow,
  colors,
  EmptyState,
  FieldLabel,
  List,
  ListCard,
  Loading,
  Screen,
  ScreenHeader,
  space,
  Text,
} from '@/ui';

import { SmartDateInput } from '../trip/SmartDateInput';
import { HistoryCard } from './HistoryCard';
import { filterHistory, type HistoryFilter, loadHistory } from './items';

const ACTIONS = [
  { value: '', label: '全部' },
  { value: 'edit', label: '编辑记录' },
  { value: 'delete', label: '删除记录' },
] as const;

const RANGES = [
  { value: '', label: '全部' },
  { value: 'today', label: '今天' },
  { value: 'yesterday', label: '昨天' },
  { value: 'week', label: '本周' },
  { value: 'month', label: '本月' },
  { value: 'custom', label: '自定义' },
] as const;

export function FuelCostHistoryPage() {
  const back = useNetBack('/fuel-cost');
  const { data, running, reload } = useFocusLoad(loadHistory, (error) =>
    console.error('Load history error:', error),
  );
  useOnDataOutdated(reload);
  const [filter, setFilter] = useState<HistoryFilter>({ action: '', range: '', start: '', end: '' });
  return (
    <Screen>
      <ScreenHeader title="变更记录" onBack={back} />
      <List
        data={filterHistory(data?.items ?? [], filter)}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <HistoryCard item={item} />}
        ListHeaderComponent={
          <View style={styles.head}>
            {data?.isWhole === false && <StaleDataBanner inset onRetry={reload} busy={running !== null} />}
            <FilterCard filter={filter} onChange={(changes) => setFilter({ ...filter, ...changes })} />
          </View>
        }
        ListEmptyComponent={
          data ? (
            <EmptyState icon="clock" title="暂无变更记录" />
          ) : running ? (
            <Loading />
          ) : (
            <LoadFailure onRetry={reload} />
          )
        }
        ListFooterComponent={
          data?.isCut ? (
            <Text variant="small" color={colors.textMuted} align="center">
              仅含最近 200 条变更
            </Text>
          ) : null
        }
        contentContainerStyle={styles.content}
        initialNumToRender={6}
        removeClippedSubviews
      />
    </Screen>
  );
}

interface FilterCardProps {
  filter: HistoryFilter;
  onChange: (changes: Partial<HistoryFilter>) => void;
}

function FilterCard({ filter, onChange }: FilterCardProps) {
  return (
    <ListCard>
      <View>
        <FieldLabel label="操作类型" />
        <ChipRow fill options={ACTIONS} value={filter.action} onChange={(action) => onChange({ action })} />
      </View>
      <View>
        <FieldLabel label="时间范围" />
        <ChipRow fill options={RANGES} value={filter.range} onChange={(range) => onChange({ range })} />
      </View>
      {filter.range === 'custom' && (
        <View style={styles.days}>
          <View style={styles.day}>
            <SmartDateInput
              tight
              placeholder="选择开始日期"
              value={filter.start}
              onChange={(start) => onChange({ start })}
            />
          </View>
          <Text color={colors.textMuted}>至</Text>
          <View style={styles.day}>
            <SmartDateInput
              tight
              placeholder="选择结束日期"
              value={filter.end}
              onChange={(end) => onChange({ end })}
            />
          </View>
        </View>
      )}
    </ListCard>
  );
}

const styles = StyleSheet.create({
  head: { gap: space.m },
  content: { flexGrow: 1, gap: space.m, padding: space.l },
  days: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  day: { flex: 1 },
});
