import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnNetworkBack, useOnNewDay } from '@/core/navigation/focus';
import { useNetBack } from '@/core/navigation/safeRouter';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import {
  BottomSheetDatePicker,
  ChipRow,
  Loading,
  RefreshControl,
  Screen,
  ScreenHeader,
  Segmented,
  space,
} from '@/ui';

import { RankBoards, RulesNote } from './RankBoards';
import { RankFilters } from './RankFilters';
import { gatesOf } from './rankGates';
import { Ranking } from './Ranking';
import { PERIOD_OPTIONS, type RankPeriod } from './rankPeriods';

const DIM_LABELS = { team: '团队', group: '小组', user: '人员' };

export function NetworkRankingScreen() {
  const back = useNetBack('/network/stats');
  const [ranking] = useState(() => new Ranking());
  const { choice, data, running } = useWatched(ranking);
  const [dateStep, setDateStep] = useState<'start' | 'end' | null>(null);
  const gates = gatesOf(data);

  useEffect(() => {
    void ranking.loadRanking();
    return ranking.close;
  }, [ranking]);
  useOnNetworkBack(() => data ?? ranking.loadRanking('refresh'));
  useOnNewDay(() => ranking.loadRanking('refresh'));

  const pressPeriod = (period: RankPeriod) => {
    if (period !== 'custom') return void ranking.pickPeriod(period);
    ranking.keepPeriod();
    setDateStep('start');
  };

  const confirmDate = (date: Date) => {
    const isStart = dateStep === 'start';
    setDateStep(isStart ? 'end' : null);
    void ranking.choose(
      isStart ? { start: date, ...(date > choice.end && { end: date }) } : { end: date, period: 'custom' },
    );
  };

  return (
    <Screen>
      <ScreenHeader title="业绩排行榜" onBack={back} />
      <ScrollView
        contentContainerStyle={styles.page}
        refreshControl={
          <RefreshControl
            refreshing={running === 'refresh'}
            onRefresh={() => void ranking.loadRanking('refresh')}
          />
        }
      >
        <View style={styles.choices}>
          <ChipRow fill options={PERIOD_OPTIONS} value={choice.period} onChange={pressPeriod} />
          <Segmented
            options={gates.dims.map((value) => ({ value, label: DIM_LABELS[value] }))}
            value={choice.dim}
            onChange={(dim) => void ranking.choose({ dim })}
          />
          <RankFilters choice={choice} gates={gates} onChoose={ranking.choose} />
        </View>
        {running === 'load' ? (
          <Loading text="正在统计…" />
        ) : data ? (
          <RankBoards
            data={data}
            period={choice.period}
            onPeriod={(period) => void ranking.pickPeriod(period)}
          />
        ) : (
          <LoadFailure onRetry={() => ranking.loadRanking()} />
        )}
        <RulesNote isShown={running !== 'load' && data !== null} />
      </ScrollView>
      <BottomSheetDatePicker
        visible={dateStep !== null}
        mode="date"
        title={dateStep === 'end' ? '选择结束日期' : '选择开始日期'}
        value={dateStep === 'end' ? choice.end : choice.start}
        minimumDate={dateStep === 'end' ? choice.start : undefined}
        onConfirm={confirmDate}
        onCancel={() => setDateStep(null)}
      />
    </Screen>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, padding: space.l, paddingTop: space.s, gap: space.m },
  choices: { gap: space.xs },
});
