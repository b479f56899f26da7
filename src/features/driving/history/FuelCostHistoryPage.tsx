import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useNetBack } from '@/core/navigation/safeRouter';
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
  const items = useFirstRead(loadHistory, null);
  const [filter, setFilter] = useState<HistoryFilter>({ action: '', range: '', start: '', end: '' });
  return (
    <Screen>
      <ScreenHeader title="变更记录" onBack={back} />
      <List
        data={filterHistory(items ?? [], filter)}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <HistoryCard item={item} />}
        ListHeaderComponent={
          <FilterCard filter={filter} onChange={(changes) => setFilter({ ...filter, ...changes })} />
        }
        ListEmptyComponent={items ? <EmptyState icon="clock" title="暂无变更记录" /> : <Loading />}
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
  content: { flexGrow: 1, gap: space.m, padding: space.l },
  days: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  day: { flex: 1 },
});
