import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { FloatingFilterButton } from '@/records/people/button/FloatingFilterButton';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  BusyCover,
  type ButtonProps,
  ChipRow,
  colors,
  EmptyState,
  FAB_CLEARANCE,
  List,
  Loading,
  SaveBar,
  Screen,
  space,
  Text,
} from '@/ui';

import { ReminderDialog } from './editing/ReminderDialog';
import { ReminderSheet } from './editing/ReminderSheet';
import { type Appointment, PERIODS, STATUSES } from './list/agenda';
import { monthFrom } from './list/monthGrid';
import { MonthView } from './list/MonthView';
import { DayCard, ReminderCard } from './list/ReminderCard';
import { type ReminderScreenState, createReminderScreen } from './createReminderScreen';
import { RemindersHeader } from './RemindersHeader';

/** Appointments and the customers' next follow-ups, as a list or by the month. */
export function RemindersPage() {
  const router = useSafeRouter();
  const [screen] = useState(createReminderScreen);
  const { list, editor } = screen;
  const { filter, rows, isWhole, isLoading, selection } = useWatched(list);
  const [isMonthView, setMonthView] = useState(false);
  const [month, setMonth] = useState(() => monthFrom(new Date()));
  const [chosenDay, setChosenDay] = useState<string | null>(null);
  const [target, setTarget] = useState<Appointment | null>(null);

  const { period } = useSafeSearchParams<{ period: string }>();
  useEffect(() => {
    const asked = PERIODS.find(({ value }) => value === period);
    if (asked) list.applyFilter({ period: asked.value });
  }, [list, period]);
  useEffect(() => {
    void editor.readCalendarSwitch();
    return list.leave;
  }, [editor, list]);
  useOnFocus(() => void screen.handleFocus());
  useOnFocus(() => startBackgroundJob({ onForeground: true }, list.pickUpColleaguesChanges));
  useOnDataOutdated(list.fetchReminders);

  const handlePeriodChange = (chosen: typeof filter.period) => list.applyFilter({ period: chosen });
  const chooseStatus = (status: typeof filter.status) => list.applyFilter({ status });
  const handleLongPress = (appointment: Appointment) => setTarget(appointment);
  const handleCardClick = ({ reminder: { id, customer_id } }: Appointment) => {
    if (list.current().selection) list.toggleSelection(id);
    else if (customer_id) router.push('/customer-detail', { id: customer_id });
  };

  const nothing = !rows ? (
    isLoading ? (
      <Loading text="加载中..." />
    ) : (
      <LoadFailure onRetry={list.fetchReminders} />
    )
  ) : !isMonthView ? (
    <EmptyState icon="bell" title="暂无预约提醒" />
  ) : chosenDay ? (
    <Text color={colors.textMuted}>当天暂无预约</Text>
  ) : null;

  return (
    <Screen>
      <RemindersHeader screen={screen} isMonthView={isMonthView} onMonthView={setMonthView} />
      <List
        data={isMonthView ? rows?.filter(({ day }) => day === chosenDay) : rows}
        keyExtractor={({ reminder }) => reminder.id}
        renderItem={({ item, index }) => {
          const card = {
            appointment: item,
            selected: selection?.has(item.reminder.id),
            onPress: handleCardClick,
          };
          return isMonthView ? (
            <DayCard {...card} position={index + 1} />
          ) : (
            <ReminderCard {...card} onLongPress={handleLongPress} />
          );
        }}
        initialNumToRender={6}
        contentContainerStyle={styles.list}
        ListHeaderComponent={
          <View style={styles.top}>
            {!isWhole && <StaleDataBanner inset onRetry={list.fetchReminders} busy={isLoading} />}
            <View>
              <ChipRow fill options={PERIODS} value={filter.period} onChange={handlePeriodChange} />
              <ChipRow fill options={STATUSES} value={filter.status} onChange={chooseStatus} />
            </View>
            {isMonthView && rows && (
              <MonthView
                month={month}
                onMonth={setMonth}
                chosenDay={chosenDay}
                onDay={setChosenDay}
                rows={rows}
              />
            )}
          </View>
        }
        ListEmptyComponent={nothing}
      />
      <BatchBar screen={screen} />
      <FloatingFilterButton
        people={list.people}
        bottomOffset={FILTER_ABOVE_BAR}
        rightOffset={space.l}
        onFilterChange={list.choosePeople}
      />
      {target && <ReminderSheet reminder={target.reminder} screen={screen} onClose={() => setTarget(null)} />}
      <ReminderDialog editor={editor} />
    </Screen>
  );
}

/** With nothing selected, either button starts selection mode. */
function BatchBar({ screen: { list, actions } }: { screen: ReminderScreenState }) {
  const { selection } = useWatched(list);
  const { busy } = useWatched(actions);
  const button = (label: string, run: () => unknown): ButtonProps => ({
    label: selection ? `${label}(${selection.size})` : label,
    kind: selection?.size ? 'filled' : 'soft',
    onPress: () => (selection?.size ? void run() : list.select([])),
  });
  return (
    <>
      <SaveBar
        buttons={[
          button('批量完成', () => actions.handleBatchComplete()),
          { ...button('批量删除', () => actions.confirmBatchDelete()), kind: 'soft', tone: 'danger' },
        ]}
      />
      {busy !== null && <BusyCover text={busy} />}
    </>
  );
}

const FILTER_ABOVE_BAR = 120;

const styles = StyleSheet.create({
  list: { flexGrow: 1, gap: space.m, padding: space.l, paddingTop: space.s, paddingBottom: FAB_CLEARANCE },
  top: { gap: space.m },
});
