import { usePathname } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { useWatched } from '@/core/lib/Watched';
import { resolveCustomerListRoute } from '@/core/navigation/customerListRoute';
import { useOnFocus, useOnNetworkBack } from '@/core/navigation/focus';
import { type SafeRouter, useSafeRouter } from '@/core/navigation/safeRouter';
import { handOverFilter, type StatsFilterHandover } from '@/features/customers';
import { FloatingFilterButton } from '@/records/people/button/FloatingFilterButton';
import {
  Banner,
  BusyCover,
  colors,
  dim,
  FAB_CLEARANCE,
  hues,
  List,
  RefreshControl,
  Screen,
  SoftCover,
  space,
  Text,
} from '@/ui';

import { COUNTED_STATUSES, type StatusKey } from '../counting/statusStats';
import { ReportCapture } from '../report/ReportCapture';
import { RegionCard } from './cards/RegionCard';
import { RemindersCard } from './cards/RemindersCard';
import { SendButtons } from './cards/SendButtons';
import { Shortcuts } from './cards/Shortcuts';
import { StatusCard } from './cards/StatusCard';
import { Sending } from './Sending';
import { ShareContentDialog, StatusRangeDialog } from './spareDialogs';
import { NOT_LOADED, StatsTab } from './StatsTab';
import { type ListItem, listItems } from './visits/listItems';
import { VisitActions } from './visits/VisitActions';
import { VisitCardTop } from './visits/VisitCardTop';
import { cardParts, ContactLines, GroupHead, VisitLine } from './visits/VisitLines';
import { VisitSheet } from './visits/VisitSheet';

const LOADING = '正在加载…';
const DAY_CHECK = { everyMs: 60_000, onForeground: true };

async function openCustomers(router: SafeRouter, filter: StatsFilterHandover): Promise<void> {
  try {
    await handOverFilter(filter);
    // The customer list is a tab beside this one, so no screen has to be closed.
    router.navigate(await resolveCustomerListRoute());
  } catch (error) {
    console.error('Failed to navigate to customer list:', error);
  }
}

/** Statistics tab of both editions: one list, with a row for each line of the visit card. */
export function StatsPage() {
  const router = useSafeRouter();
  // The path tells the edition at once: the network edition's two extra shortcuts must not appear late and move
  // the cards while the user taps.
  const path = usePathname();
  const [tab] = useState(() => new StatsTab(path.startsWith('/network')));
  const [sending] = useState(() => new Sending(tab.figures));
  const [visitActions] = useState(() => new VisitActions(() => void tab.loadVisits()));
  const state = useWatched(tab);
  const { groups, span, isRefreshing } = state;
  const { isExporting, picture } = useWatched(sending);
  const [isSummary, setSummary] = useState(false);
  const [openGroups, setOpenGroups] = useState<ReadonlySet<string>>(new Set());
  const [dialog, setDialog] = useState<'statusRange' | 'shareContent' | null>(null);

  useOnFocus(() => {
    void tab.handleFocus();
    return tab.handleBlur;
  });
  useOnFocus(() => startBackgroundJob(DAY_CHECK, tab.reloadOnNewDay));
  useOnFocus(() => startBackgroundJob({ onForeground: true }, tab.pickUpColleaguesChanges));
  useOnNetworkBack(() => tab.current().isWhole || tab.reloadIfOutdated());

  const handleStatusCardClick = (key: StatusKey) =>
    openCustomers(router, { filter_status: COUNTED_STATUSES[key][0] });
  const handleCountyClick = (place: string) => openCustomers(router, { filter_region: place });
  const refresh = () => void tab.refresh();

  const switchMode = () => {
    setOpenGroups(new Set(isSummary ? groups.map(({ customer_id }) => customer_id) : []));
    setSummary(!isSummary);
  };
  const toggleGroup = (id: string) =>
    setOpenGroups(
      (open) => new Set(open.has(id) ? [...open].filter((other) => other !== id) : [...open, id]),
    );

  const drawItem = ({ item }: { item: ListItem }) => {
    if (item.kind === 'head') {
      return (
        <GroupHead group={item.group} number={item.number} isOpen={item.isOpen} onToggle={toggleGroup} />
      );
    }
    if (item.kind === 'contact') return <ContactLines row={item.row} />;
    return <VisitLine row={item.row} onLongPress={visitActions.handleVisitLongPress} />;
  };

  const cards = (
    <View style={styles.cards}>
      {state.hasBusyBar && (
        <View style={styles.busyBar} role="status">
          <ActivityIndicator size="small" color={hues.primary.bright} />
          <Text variant="small" color={colors.textMuted}>
            {LOADING}
          </Text>
        </View>
      )}
      <StatusCard
        stats={state.hasStatuses ? state.statusStats : null}
        signedThisPeriod={state.signedThisPeriod}
        period={state.statusPeriod}
        onPeriod={(period) => void tab.chooseStatusPeriod(period)}
        isRefreshing={isRefreshing}
        onRefresh={refresh}
        onStatus={handleStatusCardClick}
      />
      <Shortcuts isNetwork={state.isNetwork} />
      <RemindersCard unreadCount={state.unreadCount} dueToday={state.remindersToday} />
      <RegionCard regions={state.regions} onPlace={handleCountyClick} />
      <VisitCardTop
        span={span}
        days={state.spanText}
        onSpan={(changes) => void tab.chooseSpan(changes)}
        totals={state.hasVisits ? state.totals : null}
        visitType={state.visitType}
        onVisitType={(type) => void tab.toggleVisitType(type)}
        isSummary={isSummary}
        onSwitchMode={switchMode}
      />
    </View>
  );

  return (
    <Screen safeAreaEdges={['top', 'left', 'right']}>
      {!state.isWhole && (
        <Banner tone="warning" text={NOT_LOADED} action={{ label: '重试', onPress: refresh }} />
      )}
      <List
        data={listItems(groups, openGroups)}
        keyExtractor={({ key }) => key}
        renderItem={drawItem}
        ListHeaderComponent={cards}
        ListFooterComponent={
          <>
            <View style={cardParts.bottom} />
            <SendButtons sending={sending} isExportOff={state.isExportOff} />
          </>
        }
        refreshControl={<RefreshControl refreshing={isRefreshing} onRefresh={refresh} />}
        initialNumToRender={6}
        // Rows are single lines. Rendering them one at a time couldn't keep up with scrolling.
        maxToRenderPerBatch={3}
        contentContainerStyle={styles.content}
      />
      <FloatingFilterButton
        people={tab.people}
        rightOffset={space.l}
        onFilterChange={(people) => void tab.choosePeople(people)}
      />
      {picture && <ReportCapture {...picture} />}
      <VisitSheet actions={visitActions} />
      {dialog === 'statusRange' && <StatusRangeDialog onClose={() => setDialog(null)} />}
      {dialog === 'shareContent' && (
        <ShareContentDialog
          settings={state.shareSettings}
          onToggle={tab.toggleShareContent}
          onClose={() => setDialog(null)}
        />
      )}
      {isExporting ? (
        <BusyCover text="正在导出..." hint="请勿重复操作" background={dim.busyLight} />
      ) : isRefreshing ? (
        <BusyCover text={LOADING} />
      ) : (
        state.isFirstLoad && <SoftCover text={LOADING} />
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  content: { padding: space.l, paddingBottom: FAB_CLEARANCE },
  cards: { gap: space.m },
  busyBar: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.s },
});
