import { useRoute } from 'expo-router/react-navigation';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { type FlatList, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackButton, useOnFocus } from '@/core/navigation/focus';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { KeyboardAwareFlatList } from '@/platform/keyboard';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { OfflineStatusBar } from '@/records/older/OfflineStatusBar';
import { FloatingFilterButton } from '@/records/people/button/FloatingFilterButton';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  BusyCover,
  BusyPill,
  colors,
  EmptyState,
  Loading,
  Pager,
  Screen,
  space,
  Text,
  useAlert,
  useGradualRows,
  useScreenFocus,
} from '@/ui';

import { useBackupReminder } from '../transfer/useBackupReminder';
import { useTransfer } from '../transfer/useTransfer';
import { BatchBar } from './batch/BatchBar';
import { useBatch, useDeleting } from './batch/useBatch';
import { CallDialog } from './cards/CallDialog';
import type { CustomerCardItem } from './cards/cardItem';
import { CustomerCard } from './cards/CustomerCard';
import { CustomerSheet } from './cards/CustomerSheet';
import { useCardActions } from './cards/useCardActions';
import { CustomerList, PAGE_SIZE } from './CustomerList';
import { AdvancedFilters } from './filters/AdvancedFilters';
import { isFilterSet, NO_ADVANCED_FILTER, NO_FILTER } from './filters/filter';
import { needsVisits } from './filters/filterCustomers';
import { FilterRows } from './filters/FilterRows';
import { clearanceOf, ListButtons, useListButtons } from './ListButtons';
import { ListHeader } from './ListHeader';
import { useUnreadableNotice } from './useUnreadableNotice';
import { usePageSwipe } from './usePageSwipe';

/** Scroll position of each list by its route's name, restored when its screen is mounted again. */
const scrolled = new Map<string, number>();
registerMemoryCache(() => scrolled.clear());
/** The list needs a moment until it can be scrolled again. */
const SCROLL_BACK_MS = 60;

/** Route of the list that opens on top of the tabs. */
const OVER_TABS = 'customer';

/** Does nothing. Without a handler for long presses, a card would treat them as taps. */
const ignore = () => undefined;

/** Shown in place of a count while a search is running. */
const SEARCHING = '搜索中…';

/** The customer list of both editions, used for the first tab and on top of the tabs. */
export function CustomerPage() {
  const router = useSafeRouter();
  const { name: place } = useRoute();
  const isFocused = useScreenFocus();
  const { showWarning } = useAlert();
  const [list] = useState(() => new CustomerList(place === OVER_TABS));
  const state = useWatched(list);
  const { filter, rows, total, page, pages, rowsVersion, loading, isSearching, isLoaded } = state;
  const { isWhole, isOnlyUnsent, isReadingVisits } = state;
  const { shown } = useWatched(list.people);
  const drawnRows = useGradualRows(rows, rowsVersion, () => Boolean(scrolled.get(place)));
  const [isMoreOpen, setMoreOpen] = useState(false);
  const buttons = useListButtons(isFocused, !state.isFromStatistics);
  const { isDeleting, runDelete } = useDeleting();
  const batch = useBatch(list, runDelete);
  const card = useCardActions(list, runDelete);
  // Destructured so that the cards re-render only when one of these changes.
  const { batchMode, selection, toggle } = batch;
  const { openCustomer } = card;
  const transfer = useTransfer(list, selection.ids);
  const remindOfBackup = useBackupReminder(list);
  const tellOfUnreadable = useUnreadableNotice();

  const view = useRef<FlatList>(null);
  const handleFocus = async () => {
    let wasHanded = false;
    await list.handleFocus((handed) => {
      wasHanded = true;
      scrolled.delete(place);
      if (isFilterSet(handed, NO_ADVANCED_FILTER)) setMoreOpen(true);
    });
    if (!(await tellOfUnreadable()) && !wasHanded) await remindOfBackup();
  };
  useOnFocus(() => void handleFocus());

  const scrollBack = useEffectEvent(() => {
    const offset = scrolled.get(place);
    if (offset) view.current?.scrollToOffset({ offset, animated: false });
  });
  useEffect(() => {
    if (!isFocused || !isLoaded) return;
    const back = setTimeout(scrollBack, SCROLL_BACK_MS);
    return () => clearTimeout(back);
  }, [isFocused, isLoaded]);
  useEffect(() => {
    if (rowsVersion > 0) view.current?.scrollToOffset({ offset: 0, animated: true });
  }, [rowsVersion]);

  useEffect(() => list.leave, [list]);
  useOnDataOutdated(() => list.refresh('quiet'));

  useBackButton(batch.handleExitBatchMode, batchMode);

  const swipe = usePageSwipe(list.turnPage, list.noteTouch);
  const handleCardPress = (customer: CustomerCardItem) =>
    batchMode ? toggle(customer.id) : openCustomer(customer);

  const handleRefresh = () => list.refresh('pull');

  const found = isSearching
    ? SEARCHING
    : total > 0
      ? `找到 ${total} 条 · 第 ${page}/${pages} 页`
      : '没有找到匹配的客户，换个关键词试试';
  /**
   * Buttons to import customers, shown in an empty list: the batch bar, which also has them, can only be
   * opened from a customer.
   */
  const fromFile = {
    hint: '点击「添加」录入第一个客户，或下载模板填好后导入',
    action: { label: '导入', disabled: transfer.isBusy, onPress: transfer.handleImport },
    otherAction: { label: '模板', onPress: transfer.handleDownloadTemplate },
  };
  // For a search, `found` already says that nothing matches.
  const isNarrowed = !filter.keyword && (isFilterSet(filter, NO_FILTER) || shown?.isPicked);
  return (
    <Screen safeAreaEdges={['top', 'left', 'right']}>
      <OfflineStatusBar onSyncComplete={() => void list.refresh('quiet')} />
      <View style={styles.top}>
        <ListHeader
          keyword={filter.keyword}
          onSearch={list.search}
          isReadingVisits={isReadingVisits}
          batchMode={batchMode}
          onLeaveBatch={batch.handleExitBatchMode}
          onOpenMap={() => router.push('/customer-map')}
        />
      </View>
      {batchMode && (
        <BatchBar
          batch={batch}
          transfer={transfer}
          total={total}
          rowCount={rows.length}
          isBusy={isDeleting || transfer.isBusy}
        />
      )}

      <View style={styles.list} {...swipe}>
        <KeyboardAwareFlatList
          ref={view}
          data={drawnRows}
          keyExtractor={({ id }, index) => id || `customer_${index}`}
          renderItem={({ item }) => (
            <CustomerCard
              customer={item}
              onPress={handleCardPress}
              onLongPress={batchMode ? ignore : card.handleCardLongPress}
              isSelected={selection.ids.has(item.id)}
              batchMode={batchMode}
              onPhonePress={card.openCall}
              onAddressPress={card.handleCardAddressPress}
            />
          )}
          refreshing={loading === 'pull'}
          onRefresh={() => void handleRefresh()}
          onScroll={({ nativeEvent }) => scrolled.set(place, nativeEvent.contentOffset.y)}
          scrollEventThrottle={16}
          initialNumToRender={PAGE_SIZE}
          maxToRenderPerBatch={PAGE_SIZE / 2}
          updateCellsBatchingPeriod={50}
          windowSize={5}
          removeClippedSubviews
          keyboardShouldPersistTaps="handled"
          keyboardDismissMode="on-drag"
          contentContainerStyle={[styles.rows, { paddingBottom: clearanceOf(buttons) }]}
          ListHeaderComponent={
            <View style={styles.head}>
              <View style={styles.filters}>
                <FilterRows
                  filter={filter}
                  onFilter={list.applyFilter}
                  isMoreOpen={isMoreOpen}
                  onToggleMore={() => setMoreOpen(!isMoreOpen)}
                  onAdd={() => router.push('/customer-create')}
                />
                {isMoreOpen && (
                  <AdvancedFilters
                    filter={filter}
                    onFilter={list.applyFilter}
                    onNote={list.filterByNote}
                    onClear={() => {
                      setMoreOpen(false);
                      return list.applyFilter(NO_ADVANCED_FILTER);
                    }}
                  />
                )}
                {isLoaded && !!filter.keyword && (
                  <Text variant="small" color={colors.textMuted}>
                    {found}
                  </Text>
                )}
              </View>
              {!isWhole && (
                <StaleDataBanner
                  text={isOnlyUnsent ? '未能读取全部客户，仅显示本机记录' : undefined}
                  onRetry={handleRefresh}
                  busy={loading === 'pull'}
                />
              )}
            </View>
          }
          ListEmptyComponent={
            state.hasFailed ? (
              <LoadFailure onRetry={handleRefresh} />
            ) : !isLoaded || isSearching || (isReadingVisits && needsVisits(filter)) ? (
              <Loading />
            ) : (
              <EmptyState
                icon="users"
                title="暂无客户数据"
                hint={isNarrowed ? '没有符合条件的客户，可以换个筛选条件' : undefined}
                {...(!filter.keyword && !isNarrowed && fromFile)}
              />
            )
          }
          ListFooterComponent={
            rows.length > 0 ? (
              <Pager
                page={page}
                pages={pages}
                onGo={(wanted) => void (isSearching || list.loadCustomerPage(wanted))}
                total={isSearching ? SEARCHING : `共 ${total} 条记录`}
                busy={loading !== null}
                jump={{
                  placeholder: '页',
                  label: '前往',
                  onWrong: (typed) =>
                    void (
                      isSearching ||
                      showWarning(/^-?\d+/.test(typed) ? `页码超出范围（1-${pages}）` : '请输入有效的页码')
                    ),
                }}
              />
            ) : null
          }
        />
      </View>

      {loading === 'filter' && <BusyPill />}
      {!batchMode && <ListButtons buttons={buttons} />}
      <FloatingFilterButton
        people={list.people}
        bottomOffset={60}
        rightOffset={16}
        onFilterChange={(people) => void list.choosePeople(people)}
      />
      <CustomerSheet card={card} onSelectMany={batch.handleMultiSelectEdit} />
      {card.callTarget && <CallDialog {...card.callTarget} onClose={card.closeCall} />}
      {isDeleting ? (
        <BusyCover text="正在删除..." />
      ) : (
        loading === 'changed' && rows.length > 0 && <BusyCover text="正在加载…" />
      )}
      {transfer.overlays}
    </Screen>
  );
}

const styles = StyleSheet.create({
  top: {
    zIndex: 1,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    backgroundColor: colors.surface,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  // Spans the full width, beyond the padding of the rows.
  head: { marginHorizontal: -space.l },
  filters: {
    gap: space.s,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    backgroundColor: colors.surface,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  list: { flex: 1 },
  rows: { flexGrow: 1, gap: space.m, paddingHorizontal: space.l },
});
