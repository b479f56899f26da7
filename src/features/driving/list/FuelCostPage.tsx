import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useWatched } from '@/core/lib/Watched';
import { useBackButton, useOnFocus } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { getAppMode } from '@/core/session/connectionMode';
import { isAdministrator } from '@/core/session/roles';
import { useAuth } from '@/features/accounts/views';
import { askToLeave } from '@/features/customers';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { isPageEnabled, useFloatingFilterConfig } from '@/records/people/button/config';
import { FloatingFilterButton } from '@/records/people/button/FloatingFilterButton';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  CardDialog,
  ChipRow,
  colors,
  EmptyState,
  Fab,
  fabClearance,
  type HeaderAction,
  List,
  Loading,
  Screen,
  ScreenHeader,
  Section,
  space,
  Text,
  TextField,
  useAlert,
} from '@/ui';

import { DriverEditor } from '../entry/DriverEditor';
import { TripEntry } from '../entry/TripEntry';
import { TripSheet } from '../entry/TripSheet';
import { type Period, type Range, RANGE_LABELS } from '../ranges';
import { SettingsEditor } from '../settings/SettingsEditor';
import { SettingsSheet } from '../settings/SettingsSheet';
import { tripsInView } from './rows';
import { summaryOf } from './summary';
import { SummaryCard } from './SummaryCard';
import { TripCard } from './TripCard';
import { TripList } from './TripList';

/** Distance of the people button from the bottom. */
const FILTER_BOTTOM = 80;
const RANGES = Object.entries(RANGE_LABELS).map(([value, label]) => ({ value: value as Range, label }));

function createFuelCostScreen() {
  const list = new TripList();
  const entry = new TripEntry(list);
  return {
    list,
    entry,
    driverEditor: new DriverEditor(list, entry),
    settingsEditor: new SettingsEditor(list),
  };
}

export function FuelCostPage() {
  const router = useSafeRouter();
  const [{ list, entry, driverEditor, settingsEditor }] = useState(createFuelCostScreen);
  const state = useWatched(list);
  const { records, isWhole, isLoading, days, drivers, settings, period, openRow } = state;

  const load = () => list.load(() => void entry.presetDriver());
  useOnFocus(() => void load());
  useOnDataOutdated(load);

  const { shown: people } = useWatched(list.people);
  const trips = people ? tripsInView(records ?? [], days, people, drivers ?? []) : [];
  const summary = summaryOf(trips, settings);
  const openTrip = (params: object) => router.push('/fuel-cost-record-detail', params);
  const hasFilter = isPageEnabled(useFloatingFilterConfig(), list.people.pageType);
  const column = hasFilter ? { place: 1, bottom: FILTER_BOTTOM } : { place: 0, bottom: space.xl };

  return (
    <Screen>
      <Header list={list} entry={entry} onSettings={settingsEditor.open} />
      <List
        data={trips}
        keyExtractor={({ id }) => String(id)}
        renderItem={({ item }) => (
          <TripCard
            trip={item}
            drivers={drivers}
            hasActions={item.id === openRow}
            list={list}
            onOpen={openTrip}
          />
        )}
        ListHeaderComponent={
          <View style={styles.stack}>
            {!isWhole && <StaleDataBanner inset onRetry={load} busy={isLoading} />}
            <PeriodCard period={period} onChange={list.choosePeriod} />
            {records && <SummaryCard title={`${RANGE_LABELS[period.range]}统计`} summary={summary} />}
            <Text variant="emphasis" role="heading">
              行车记录
            </Text>
          </View>
        }
        ListEmptyComponent={
          records ? (
            <EmptyState icon="car-side" title="暂无记录" />
          ) : isLoading ? (
            <Loading />
          ) : (
            <LoadFailure onRetry={load} />
          )
        }
        contentContainerStyle={[
          styles.content,
          { paddingBottom: fabClearance(column.place + 1, column.bottom) },
        ]}
        initialNumToRender={4}
      />
      <Fab icon="plus" label="添加行车记录" onPress={entry.open} {...column} />
      <FloatingFilterButton people={list.people} bottomOffset={FILTER_BOTTOM} rightOffset={space.l} />
      <TripSheet list={list} entry={entry} driverEditor={driverEditor} />
      <SettingsSheet editor={settingsEditor} />
      {state.pendingDelete !== null && <DeleteDialog list={list} />}
    </Screen>
  );
}

type HeaderProps = { list: TripList; entry: TripEntry; onSettings: () => void };

function Header({ list, entry, onSettings }: HeaderProps) {
  const router = useSafeRouter();
  const back = useNetBack(useFirstRead(getAppMode, 'network') === 'network' ? '/network/stats' : '/stats');
  const alert = useAlert();
  const leave = async () => {
    if (!entry.hasInput || (await askToLeave(alert))) back();
  };
  useBackButton(leave);
  const { isExporting, isImporting } = useWatched(list);
  const { user, isLoading } = useAuth();
  const actions: HeaderAction[] = [
    { label: '导出', icon: 'file-export', busy: isExporting, onPress: () => void list.exportTrips() },
    { label: '导入', icon: 'file-import', busy: isImporting, onPress: () => void list.importTrips() },
    { label: '变更记录', icon: 'clock-rotate-left', onPress: () => router.push('/fuel-cost-history') },
  ];
  // Only the offline sign-in provides a user here. In the network edition the backend checks the role.
  const hasGear = !isLoading && (!user?.role || isAdministrator(user.role));
  const gear: HeaderAction = { label: '参数设置', icon: 'gear', onPress: onSettings };
  return (
    <ScreenHeader
      title="开车油费记录"
      onBack={() => void leave()}
      actions={hasGear ? [...actions, gear] : actions}
    />
  );
}

function PeriodCard({ period, onChange }: { period: Period; onChange: (changes: Partial<Period>) => void }) {
  return (
    <Section title="日期筛选">
      <ChipRow fill options={RANGES} value={period.range} onChange={(range) => onChange({ range })} />
      {period.range === 'custom' && (
        <View style={styles.custom}>
          <TextField
            placeholder="开始日期 (YYYY-MM-DD)"
            value={period.start}
            onChangeText={(start) => onChange({ start })}
          />
          <TextField
            placeholder="结束日期 (YYYY-MM-DD)"
            value={period.end}
            onChangeText={(end) => onChange({ end })}
          />
        </View>
      )}
    </Section>
  );
}

/** Stays open when the deletion fails. */
function DeleteDialog({ list }: { list: TripList }) {
  const cancel = () => list.handleDeleteRecord(null);
  return (
    <CardDialog
      title="确认删除"
      onClose={cancel}
      buttons={[
        { label: '取消', tone: 'neutral', onPress: cancel },
        { label: '删除', tone: 'danger', onPress: list.confirmDelete },
      ]}
    >
      <Text color={colors.textSecondary}>确定要删除这条记录吗？此操作不可撤销。</Text>
    </CardDialog>
  );
}

const styles = StyleSheet.create({
  content: { flexGrow: 1, gap: space.m, padding: space.l },
  stack: { gap: space.m },
  custom: { gap: space.s, paddingVertical: space.s },
});
