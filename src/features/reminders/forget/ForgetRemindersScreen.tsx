import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack } from '@/core/navigation/safeRouter';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  ChipRow,
  EmptyState,
  hues,
  List,
  Loading,
  Screen,
  ScreenHeader,
  Section,
  space,
  StatTile,
} from '@/ui';

import { ForgetCard, STATUSES } from './ForgetCard';
import { ForgetDialog } from './ForgetDialog';
import { ForgetReminders } from './ForgetReminders';

const TABS = [{ value: 'all', label: '全部' }, ...STATUSES.map(({ value, label }) => ({ value, label }))];

export function ForgetRemindersScreen() {
  const back = useNetBack();
  const [reminders] = useState(() => new ForgetReminders());
  const { tab, records, stats, isStale, loading } = useWatched(reminders);
  const [isFormOpen, setFormOpen] = useState(false);
  useEffect(() => void reminders.load(), [reminders]);
  useOnDataOutdated(() => reminders.current().isStale && reminders.load(null));
  useOnNetworkBack(() => records ?? reminders.load(null));

  const countOf = (status: keyof NonNullable<typeof stats>) =>
    stats ? (stats[status] ?? 0) : UNKNOWN_FIGURE;
  const openForm = () => setFormOpen(true);
  return (
    <Screen>
      <ScreenHeader
        title="遗忘提醒"
        onBack={back}
        actions={[{ label: '新建', icon: 'plus', color: hues.primary.strong, onPress: openForm }]}
      />
      <List
        data={loading === 'spinner' ? [] : records}
        keyExtractor={({ id }) => String(id)}
        renderItem={({ item }) => <ForgetCard reminder={item} onAction={reminders.doAction} />}
        refreshing={loading === 'pull'}
        onRefresh={() => void reminders.load('pull')}
        contentContainerStyle={styles.list}
        ListHeaderComponent={
          <View style={styles.top}>
            <Section>
              <View style={styles.tiles}>
                <StatTile label="待触发" value={countOf('pending')} color={hues.warning.strong} />
                <StatTile label="已触发" value={countOf('triggered')} color={hues.danger.strong} />
                <StatTile label="已完成" value={countOf('completed')} color={hues.success.strong} />
              </View>
            </Section>
            <ChipRow options={TABS} value={tab} onChange={reminders.chooseTab} fill />
            {isStale && <StaleDataBanner inset onRetry={() => reminders.load()} />}
          </View>
        }
        ListEmptyComponent={
          loading === 'spinner' ? (
            <Loading />
          ) : !records ? (
            <LoadFailure onRetry={() => reminders.load()} />
          ) : (
            <EmptyState
              icon="stopwatch"
              title="暂无遗忘提醒"
              action={{ label: '＋ 建一个提醒', onPress: openForm }}
            />
          )
        }
      />
      <ForgetDialog visible={isFormOpen} reminders={reminders} onClose={() => setFormOpen(false)} />
    </Screen>
  );
}

const styles = StyleSheet.create({
  list: { flexGrow: 1, gap: space.m, padding: space.l },
  top: { gap: space.s },
  tiles: { flexDirection: 'row' },
});
