import { useDeferredValue, useEffect, useRef, useState } from 'react';
import { type FlatList, StyleSheet, View } from 'react-native';

import { getRegionUsageCounts, recordRegionUsage } from '@/core/fields/regionUsage';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnFocus, useOnNewDay } from '@/core/navigation/focus';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import type { UsageCounts } from '@/core/storage/usageCounts';
import { getShowFilterButton } from '@/features/photos';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import { FloatingFilterButton } from '@/records/people/button/FloatingFilterButton';
import { PagePeople } from '@/records/people/PagePeople';
import type { PeopleShown } from '@/records/people/peopleShown';
import {
  ActionSheet,
  Button,
  colors,
  EmptyState,
  fabClearance,
  List,
  Loading,
  RefreshControl,
  Screen,
  ScreenHeader,
  SearchBox,
  space,
  Text,
} from '@/ui';

import { copyAndSay } from '../actions/copyAndSay';
import { PhoneOnlyNote } from '../followups/PhoneOnlyNote';
import { FilterPanel } from './FilterPanel';
import {
  buildCopyText,
  type CopyKind,
  filterRecords,
  type FollowupRecord,
  groupByLead,
  isFilterActive,
  type LeadGroup,
  loadRecordSources,
  NO_FILTER,
  NO_SOURCES,
  type RecordFilter,
  type RecordSources,
  topRegionOf,
  typeCountText,
} from './followupRecords';
import { GroupCard } from './GroupCard';

const PAGE_SIZE = 20;
const FILTER_BUTTON_BOTTOM = 60;

/**
 * Returns the state of the filter. Each change goes back to page 1. Regions are sorted by how often they were
 * chosen.
 */
function useRecordFilter() {
  const [choices, setChoices] = useState(NO_FILTER);
  const [search, setSearch] = useState('');
  const [page, setPage] = useState(1);
  const [regionUses, setRegionUses] = useState<UsageCounts>({});
  useEffect(() => void getRegionUsageCounts().then(setRegionUses, () => undefined), []);

  const applyFilter = ({ search: typed, ...changes }: Partial<RecordFilter>) => {
    if (typed !== undefined) setSearch(typed);
    if (Object.keys(changes).length > 0) setChoices((before) => ({ ...before, ...changes }));
    setPage(1);
    if (!changes.region) return;
    const top = topRegionOf(changes.region);
    void recordRegionUsage(top);
    setRegionUses((uses) => ({ ...uses, [top]: (Number(uses[top]) || 0) + 1 }));
  };
  return { choices, search, applyFilter, page, setPage, regionUses };
}

function useFound(sources: RecordSources, choices: RecordFilter, typed: string, people: PeopleShown | null) {
  // The typed text appears immediately, and the cards are updated after it.
  const search = useDeferredValue(typed);
  const records = filterRecords(sources, { ...choices, search }, people);
  return { records, groups: groupByLead(records) };
}

/** Overview of the work on all leads, with one card for each lead that has follow-ups. */
export function FollowupRecordsPage() {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  const { data, running, hasFailed, reload, refresh } = useFocusLoad(loadRecordSources, (error) =>
    console.error('[FollowupRecords] load error:', error),
  );
  useOnNewDay(reload);
  const sources = data ?? NO_SOURCES;
  const { choices, search, applyFilter, page, setPage, regionUses } = useRecordFilter();
  const [people] = useState(() => new PagePeople('followup-records', getShowFilterButton));
  const { shown } = useWatched(people);
  useOnFocus(() => void people.load().then(people.refresh));
  const { records, groups } = useFound(sources, choices, search, shown);
  const filter = { ...choices, search };
  const [isPanelOpen, setPanelOpen] = useState(false);
  const [copyKey, setCopyKey] = useState<string | null>(null);
  const list = useRef<FlatList<LeadGroup>>(null);

  const cards = groups.slice(0, page * PAGE_SIZE);
  const copyGroup = copyKey === null ? undefined : groups.find(({ key }) => key === copyKey);
  const isActive = isFilterActive(filter);

  const togglePanel = () => {
    setPanelOpen(!isPanelOpen);
    list.current?.scrollToOffset({ offset: 0, animated: false });
  };
  const clear = () => {
    applyFilter(NO_FILTER);
    setPanelOpen(false);
  };
  const panel = isPanelOpen && (
    <FilterPanel leads={sources.leads} regionUses={regionUses} filter={filter} onChange={applyFilter} />
  );
  const open = (id: string) => router.push('/outcall-customer-detail', { id });

  return (
    <Screen>
      <ScreenHeader
        title="跟进记录"
        subtitle={
          data ? `${groups.length} 家 · ${records.length} 条` : `${UNKNOWN_FIGURE} 家 · ${UNKNOWN_FIGURE} 条`
        }
        onBack={back}
        actions={[
          {
            label: isPanelOpen ? '收起筛选' : '筛选',
            icon: isPanelOpen ? 'chevron-up' : 'sliders',
            withLabel: true,
            onPress: togglePanel,
          },
        ]}
      />
      <View style={styles.search}>
        <SearchBox
          placeholder="搜索客户名称或跟进内容"
          value={filter.search}
          onChange={(search) => applyFilter({ search })}
          onClear={() => applyFilter({ search: '' })}
        />
      </View>
      <PhoneOnlyNote />
      <List
        ref={list}
        data={cards}
        // Keyed by index, not by lead, so that existing views are reused when the filter changes.
        keyExtractor={(_, index) => String(index)}
        initialNumToRender={5}
        contentContainerStyle={styles.page}
        refreshControl={<RefreshControl refreshing={running === 'refresh'} onRefresh={refresh} />}
        ListHeaderComponent={
          isPanelOpen || isActive ? (
            <View style={styles.filters}>
              {panel}
              <View style={styles.summary}>
                <TypeCount records={records} />
                {isActive && <Button label="清空筛选" kind="text" small onPress={clear} />}
              </View>
            </View>
          ) : null
        }
        renderItem={({ item }) => (
          <GroupCard
            groupKey={item.key}
            name={item.customerName}
            count={item.count}
            last={item.lastRecord}
            onOpen={open}
            onCopy={setCopyKey}
          />
        )}
        ListEmptyComponent={
          !shown || (!data && running === 'load') ? (
            <Loading />
          ) : !data && hasFailed ? (
            <LoadFailure onRetry={reload} />
          ) : (
            <EmptyState
              icon="clipboard-list"
              title="暂无跟进记录"
              hint="在线索客户名单里给客户打标签、写备注或修改状态，都会生成跟进记录"
              action={isActive ? { label: '清空筛选条件', onPress: clear } : undefined}
            />
          )
        }
        ListFooterComponent={
          cards.length < groups.length ? (
            <Button
              label={`加载更多（已显示 ${cards.length} / ${groups.length} 家）`}
              kind="outline"
              repeat
              onPress={() => setPage(page + 1)}
            />
          ) : null
        }
      />
      <FloatingFilterButton
        people={people}
        bottomOffset={FILTER_BUTTON_BOTTOM}
        rightOffset={space.l}
        onFilterChange={(choice) => {
          people.updateFilter(choice);
          setPage(1);
        }}
      />
      {copyGroup && <CopySheet group={copyGroup} onClose={() => setCopyKey(null)} />}
    </Screen>
  );
}

function TypeCount({ records }: { records: readonly FollowupRecord[] }) {
  return (
    <Text variant="small" color={colors.textSecondary} numberOfLines={2} style={styles.grow}>
      {typeCountText(records)}
    </Text>
  );
}

const COPIED: Readonly<Record<CopyKind, string>> = {
  all: '全部跟进记录',
  nameNote: '客户名称+备注',
  last: '最后一条跟进记录',
};

function CopySheet({ group, onClose }: { group: LeadGroup; onClose: () => void }) {
  const { customerName, count } = group;
  const doCopy = (kind: CopyKind) =>
    copyAndSay(buildCopyText(kind, group), `${customerName} 的${COPIED[kind]}已复制到剪贴板`);
  return (
    <ActionSheet
      visible
      title="复制跟进记录"
      subtitle={`${customerName} · 共 ${count} 条`}
      items={[
        { key: 'all', label: '全部跟进记录', icon: 'list-ul', hint: `含 ${count} 条` },
        { key: 'nameNote', label: '客户名称 + 备注', icon: 'address-card', hint: '含联系方式' },
        { key: 'last', label: '最后一条跟进记录', icon: 'clock-rotate-left', hint: '仅最近一次' },
      ]}
      onSelect={doCopy}
      onClose={onClose}
    />
  );
}

const styles = StyleSheet.create({
  search: { paddingHorizontal: space.l, paddingVertical: space.s },
  page: {
    flexGrow: 1,
    gap: space.m,
    paddingHorizontal: space.l,
    paddingBottom: fabClearance(1, FILTER_BUTTON_BOTTOM),
  },
  filters: { gap: space.s },
  summary: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  grow: { flex: 1 },
});
