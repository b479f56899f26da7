import { useEffect, useRef, useState } from 'react';
import { type FlatList, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useBackButton, useOnFocus } from '@/core/navigation/focus';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { KeyboardAwareFlatList } from '@/platform/keyboard';
import type { Lead } from '@/records/base/leadTypes';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { FloatingFilterButton } from '@/records/people/button/FloatingFilterButton';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  BusyCover,
  colors,
  EmptyState,
  FAB_CLEARANCE,
  type HeaderAction,
  hues,
  Loading,
  Pager,
  Screen,
  ScreenHeader,
  showAlert,
  space,
  ToolRow,
  useAddressDialog,
  useGradualRows,
} from '@/ui';

import { callLead, navigateTo } from '../actions/onLead';
import { leadName } from '../rules/nameAndStatus';
import { useLeadSheet } from '../sheet/useLeadSheet';
import { defaultFollowUpTags, getFollowUpTagLib } from '../tags/tagLibrary';
import { BatchBar } from './batch/BatchBar';
import { LeadBatch } from './batch/LeadBatch';
import { type CardHandlers, CustomerCard } from './cards/CustomerCard';
import { FilterPanel } from './filters/FilterPanel';
import { isPanelSet } from './filters/leadFilter';
import { LeadSearch } from './filters/LeadSearch';
import { type LeadDialog, LeadDialogs } from './LeadDialogs';
import { LeadList, PAGE_SIZE } from './LeadList';
import { BatchLookup } from './registry/BatchLookup';
import { BatchLookupDialog } from './registry/BatchLookupDialog';
import { LeadLookup } from './registry/LeadLookup';
import { LookupDialog } from './registry/LookupDialog';

function createLeadListScreen() {
  let noteDrawn = () => {};
  const list = new LeadList(new Promise((resolve) => (noteDrawn = resolve)));
  return {
    list,
    noteDrawn,
    batch: new LeadBatch(list),
    lookup: new LeadLookup(list),
    batchLookup: new BatchLookup(list),
  };
}

type LeadListScreen = ReturnType<typeof createLeadListScreen>;

/** The list of telephone leads, in both editions. */
export function OutcallListPage() {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  useBackButton(back, !router.canGoBack());
  const [screen] = useState(createLeadListScreen);
  const { list, noteDrawn, batch, lookup, batchLookup } = screen;
  const state = useWatched(list);
  const { leads, rows, page, pages, rowsVersion, filter, summary, savingLeadIds, isLoading } = state;
  const { batchMode, selected, isDeleting } = useWatched(batch);
  const drawnRows = useGradualRows(rows, rowsVersion, () => false);
  const isDrawn = !isLoading && drawnRows === rows;
  useEffect(() => {
    if (isDrawn) noteDrawn();
  }, [isDrawn, noteDrawn]);
  const [isPanelOpen, setPanelOpen] = useState(false);
  const [dialog, setDialog] = useState<LeadDialog | null>(null);
  const [tagLibrary, setTagLibrary] = useState(defaultFollowUpTags);
  const handlers = useCardHandlers(screen, setDialog);
  const sheet = useLeadSheet(list);
  useReloads(screen);
  useEffect(() => void getFollowUpTagLib().then(setTagLibrary), []);

  const view = useRef<FlatList>(null);
  const scrollToTop = () => view.current?.scrollToOffset({ offset: 0, animated: false });
  const openNewLead = () => setDialog({ kind: 'form', lead: null });
  const lookUpSelected = () => void batchLookup.handleBatchCompanyLookup(batch.selectedLeads());

  const tools: HeaderAction[] = [
    {
      label: '工商信息',
      icon: 'building',
      onPress: () => (selected.size > 0 ? lookUpSelected() : router.push('/outcall-company-search')),
    },
    {
      label: batchMode ? '退出批量' : '批量编辑',
      icon: 'list-check',
      onPress: () => batch.setMode(!batchMode),
    },
    { label: '跟进记录', icon: 'clock-rotate-left', onPress: () => router.push('/followup-records') },
    { label: '统计报表', icon: 'chart-simple', onPress: () => router.push('/outcall-stats') },
    { label: '客户地图', icon: 'map-location-dot', onPress: () => router.push('/outcall-map') },
    ...sheet.tools,
    { label: '新建', icon: 'plus', color: hues.primary.strong, onPress: openNewLead },
  ];

  // If loading has failed, there may still be leads.
  const isUnknown = !state.isWhole && leads.length === 0;
  const nothing =
    filter.keyword || isPanelSet(filter) ? (
      <EmptyState
        title="没有符合当前筛选条件的客户"
        hint={filter.followup && !state.isSummaryReady ? '跟进记录加载中，就绪后自动刷新' : undefined}
        action={{ label: '清空筛选条件', onPress: list.resetFilters }}
      />
    ) : (
      <EmptyState title="暂无线索客户" action={{ label: '新建线索客户', onPress: openNewLead }} />
    );

  return (
    <Screen still>
      <ScreenHeader
        title="线索客户"
        onBack={back}
        actions={[
          {
            label: isPanelOpen ? '收起筛选' : '筛选',
            onPress: () => {
              setPanelOpen(!isPanelOpen);
              if (!isPanelOpen) scrollToTop();
            },
          },
        ]}
      />
      <View style={styles.search}>
        <LeadSearch
          keyword={filter.keyword}
          onSearch={(keyword) => {
            list.applyFilter({ keyword });
            scrollToTop();
          }}
        />
      </View>
      {batchMode && <BatchBar list={list} batch={batch} onLookUp={lookUpSelected} />}

      <View style={styles.list} onStartShouldSetResponderCapture={list.noteTouch}>
        <KeyboardAwareFlatList
          ref={view}
          data={drawnRows}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => (
            <CustomerCard
              {...handlers}
              customer={item}
              lastFollowup={summary.leadLastFollowups.get(item.id) ?? null}
              batchMode={batchMode}
              selected={selected.has(item.id)}
              isSaving={savingLeadIds.has(item.id)}
            />
          )}
          refreshing={state.isRefreshing}
          onRefresh={() => void list.refresh()}
          initialNumToRender={PAGE_SIZE}
          contentContainerStyle={styles.rows}
          ListHeaderComponent={
            <View style={styles.head}>
              <ToolRow actions={tools} />
              {isPanelOpen && (
                <FilterPanel
                  filter={filter}
                  onFilter={list.applyFilter}
                  leads={leads}
                  tagLibrary={tagLibrary}
                  isSummaryReady={state.isSummaryReady}
                />
              )}
              {!state.isWhole && !isUnknown && (
                <StaleDataBanner
                  text={state.isOnlyUnsent ? '未能读取全部线索，仅显示本机记录' : undefined}
                  onRetry={list.refresh}
                  busy={state.isRefreshing}
                />
              )}
            </View>
          }
          ListEmptyComponent={
            isLoading ? <Loading /> : isUnknown ? <LoadFailure onRetry={list.refresh} /> : nothing
          }
          ListFooterComponent={
            rows.length > 0 ? (
              <Pager
                ends
                page={page}
                pages={pages}
                total={`第 ${page} / ${pages} 页 · 共 ${state.matches.length} 家`}
                onGo={(wanted) => {
                  list.goTo(wanted);
                  scrollToTop();
                }}
                jump={{
                  placeholder: '页码',
                  label: '跳转',
                  onWrong: (_, by) => by === 'button' && showAlert('提示', `请输入 1 ~ ${pages} 之间的页码`),
                }}
              />
            ) : null
          }
        />
      </View>

      <FloatingFilterButton
        people={list.people}
        bottomOffset={60}
        rightOffset={16}
        onFilterChange={list.choosePeople}
      />
      {dialog && (
        <LeadDialogs
          dialog={dialog}
          onOpen={setDialog}
          onClose={(closed) => setDialog((open) => (open === closed ? null : open))}
          list={list}
          leads={leads}
          onDelete={batch.handleDeleteLead}
          tagLibrary={tagLibrary}
          onTagLibraryChange={setTagLibrary}
        />
      )}
      <LookupDialog lookup={lookup} />
      <BatchLookupDialog lookup={batchLookup} />
      {isDeleting && <BusyCover text="正在删除..." hint="请勿重复操作" />}
      {sheet.overlays}
    </Screen>
  );
}

function useReloads({ list, batchLookup }: LeadListScreen) {
  useOnFocus(() => void list.handleFocus());
  useOnDataOutdated(list.loadChanges);
  useEffect(
    () => () => {
      list.leave();
      batchLookup.close();
    },
    [list, batchLookup],
  );
}

function useCardHandlers(
  { batch, lookup }: LeadListScreen,
  open: (dialog: LeadDialog) => void,
): CardHandlers {
  const router = useSafeRouter();
  const showAddress = useAddressDialog();
  const onAddressPress = (lead: Lead) => {
    const address = lead.address?.trim();
    if (!address) return showAlert('提示', '该客户暂无地址，可长按卡片编辑补充');
    showAddress({ title: leadName(lead, '客户地址'), address, onNavigate: () => navigateTo(lead, address) });
  };
  const openStatus = (lead: Lead) => open({ kind: 'status', lead });
  return {
    onPress: ({ id }) => router.push('/outcall-customer-detail', { id }),
    onLongPress: (lead) => open({ kind: 'actions', lead }),
    onQuickTag: (lead) => open({ kind: 'tags', lead }),
    onQuickNote: (lead) => open({ kind: 'note', lead }),
    onCustomerStatusChange: openStatus,
    onEntryStatusChange: openStatus,
    onCall: callLead,
    onAddressPress,
    onCompanySearch: lookup.handleCompanySearch,
    onToggleSelect: batch.toggle,
  };
}

const lowerEdge = { backgroundColor: colors.surface, borderBottomWidth: 1, borderBottomColor: colors.border };

const styles = StyleSheet.create({
  search: { ...lowerEdge, paddingHorizontal: space.l, paddingVertical: space.s },
  list: { flex: 1 },
  // Spans the full width, beyond the padding of the rows.
  head: { ...lowerEdge, marginHorizontal: -space.l },
  rows: { flexGrow: 1, gap: space.m, paddingHorizontal: space.l, paddingBottom: FAB_CLEARANCE },
});
