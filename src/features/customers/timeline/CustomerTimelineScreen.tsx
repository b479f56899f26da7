import { useState } from 'react';
import { SectionList, StyleSheet, View } from 'react-native';

import { useNetBack, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  ChipRow,
  colors,
  EmptyState,
  fixed,
  hues,
  type IconName,
  ListCard,
  Loading,
  Picture,
  radius,
  RefreshControl,
  Screen,
  ScreenHeader,
  space,
  Text,
  TimelineItem,
} from '@/ui';

import { dayGroups, type EventKind, fmtTime, loadHistory, nameOf, type TimelineEvent } from './events';

const KINDS: Readonly<Record<EventKind, { icon: IconName; color: string; label: string }>> = {
  create: { icon: 'user-plus', color: fixed.green, label: '录入客户' },
  visit: { icon: 'comments', color: fixed.blue, label: '跟进拜访' },
  photo: { icon: 'camera', color: '#FA8C16', label: '现场拍照' },
  note: { icon: 'note-sticky', color: '#722ED1', label: '更新备注' },
};

const FILTERS = [
  ['all', '全部'],
  ['visit', '跟进'],
  ['photo', '照片'],
  ['note', '备注'],
] as const;
type Filter = (typeof FILTERS)[number][0];

/** All that happened with one customer, the newest first. */
export function CustomerTimelineScreen() {
  const customerId = String(useSafeSearchParams<{ customerId: string }>().customerId ?? '');
  return <CustomerTimeline key={customerId} customerId={customerId} />;
}

function CustomerTimeline({ customerId }: { customerId: string }) {
  const back = useNetBack('/');
  const [filter, setFilter] = useState<Filter>('all');
  const { data, running, hasFailed, reload, refresh } = useFocusLoad(
    () => loadHistory(customerId),
    (error) => console.error('[customer-timeline] load error:', error),
  );
  useOnDataOutdated(reload);
  const customer = data?.customer;
  const passing = (wanted: Filter) =>
    (data?.events ?? []).filter(({ kind }) => wanted === 'all' || kind === wanted);

  return (
    <Screen>
      <ScreenHeader title="客户时间线" subtitle={(customer && nameOf(customer)) || '客户'} onBack={back} />
      <View style={styles.filters}>
        <ChipRow
          options={FILTERS.map(([value, label]) => ({
            value,
            label: data ? `${label} ${passing(value).length}` : label,
          }))}
          value={filter}
          onChange={setFilter}
        />
      </View>
      <SectionList
        sections={dayGroups(passing(filter))}
        stickySectionHeadersEnabled={false}
        renderSectionHeader={({ section }) => (
          <Text variant="small" strong color={colors.textMuted} style={styles.day}>
            {section.label}
          </Text>
        )}
        renderItem={({ item, index, section }) => (
          <EventRow event={item} last={index === section.data.length - 1} />
        )}
        refreshControl={<RefreshControl refreshing={running === 'refresh'} onRefresh={refresh} />}
        contentContainerStyle={styles.rows}
        ListHeaderComponent={
          data && (hasFailed || !data.isWhole) ? (
            <StaleDataBanner inset onRetry={reload} busy={running !== null} />
          ) : null
        }
        ListEmptyComponent={
          data ? (
            <EmptyState
              icon="clock"
              title="这个客户还没有历史记录"
              hint="去客户详情做一次跟进，这里就会自动记上一笔"
            />
          ) : running ? (
            <Loading />
          ) : (
            <LoadFailure onRetry={reload} />
          )
        }
      />
    </Screen>
  );
}

function EventRow({ event, last }: { event: TimelineEvent; last: boolean }) {
  const { icon, color, label } = KINDS[event.kind];
  const card = (
    <ListCard stripe={color}>
      <View style={styles.line}>
        <Text variant="emphasis" numberOfLines={1} style={styles.shrink}>
          {event.title}
        </Text>
        <Text variant="caption" color={colors.textMuted}>
          {fmtTime(event.time)}
        </Text>
      </View>
      {!!event.detail && (
        <Text color={colors.textSecondary} numberOfLines={4}>
          {event.detail}
        </Text>
      )}
      {!!event.extra && (
        <Text variant="small" color={hues.warning.strong}>
          {event.extra}
        </Text>
      )}
      <View style={styles.line}>
        <Text variant="small" strong color={color}>
          {label}
        </Text>
        <Text variant="small" color={colors.textMuted} numberOfLines={1} style={styles.shrink}>
          {event.operator}
        </Text>
      </View>
      {!!event.photoUri && <Picture uri={event.photoUri} label="现场照片" style={styles.photo} />}
    </ListCard>
  );
  return <TimelineItem color={color} icon={icon} last={last} content={card} />;
}

const styles = StyleSheet.create({
  filters: { paddingHorizontal: space.l, paddingTop: space.s },
  rows: { flexGrow: 1, paddingHorizontal: space.l, paddingBottom: space.l },
  day: { paddingTop: space.m, paddingBottom: space.s },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: space.s },
  shrink: { flexShrink: 1 },
  photo: { width: '100%', height: 140, borderRadius: radius.field },
});
