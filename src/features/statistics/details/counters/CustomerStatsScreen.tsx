import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { DAY_MS, toLocalDateKey } from '@/core/lib/dateKeys';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnNetworkBack, useOnNewDay } from '@/core/navigation/focus';
import { FailureBanner, StaleDataBanner } from '@/records/base/answers/Unanswered';
import {
  BottomSheetDatePicker,
  Button,
  CardDialog,
  Chip,
  colors,
  hues,
  Loading,
  PickerField,
  Screen,
  ScreenHeader,
  space,
  StatTile,
  Text,
  type Tone,
} from '@/ui';

import {
  COUNTER_RANGES,
  type CounterRange,
  COUNTERS,
  exportCounters,
  type LeadStatsCounters,
  type ReadCounters,
  readCounters,
  type Span,
  spanOf,
} from './counters';

const RANGES = Object.keys(COUNTER_RANGES) as CounterRange[];
const FIRST_CUSTOM_MS = 30 * DAY_MS;

const TONES: Record<keyof LeadStatsCounters, Tone> = {
  onsiteVisitCount: 'success',
  phoneVisitCount: 'primary',
  rejectedCount: 'danger',
  unreachableCount: 'orange',
  notInterestedCount: 'neutral',
  signedOtherCount: 'danger',
  pendingFollowUpCount: 'primary',
  secondVisitCount: 'cyan',
  quotedPendingCount: 'warning',
  totalCount: 'purple',
};

interface Choice {
  range: CounterRange;
  custom: Span;
}

const firstChoice = (): Choice => ({
  range: 'month',
  custom: { start: new Date(Date.now() - FIRST_CUSTOM_MS), end: new Date() },
});

/** Loads the counters for the latest choice; `read` is null when they can't be loaded. */
function useCounters(choice: Choice) {
  const [shown, setShown] = useState<{ read: ReadCounters | null; of?: Choice }>({ read: null });
  useEffect(() => {
    let isLatest = true;
    const show = (read: ReadCounters | null) => isLatest && setShown({ read, of: choice });
    void readCounters(choice.range, choice.custom).then(show, (error: unknown) => {
      console.error('Failed to load stats:', error);
      show(null);
    });
    return () => void (isLatest = false);
  }, [choice]);
  return { read: shown.read, isLoading: shown.of !== choice };
}

export function CustomerStatsScreen() {
  const back = useBackOrCustomerList();
  const [choice, setChoice] = useState(firstChoice);
  const [dateStep, setDateStep] = useState<keyof Span | null>(null);
  const { read, isLoading } = useCounters(choice);
  const { range, custom } = choice;
  const exportNow = () => exportCounters(read, spanOf(range, custom));
  const retry = () => setChoice({ ...choice });
  useOnNetworkBack(() => read?.isWhole || retry());
  useOnNewDay(retry);

  const confirmDate = (step: keyof Span, date: Date) => {
    setChoice({ range: step === 'end' ? 'custom' : range, custom: { ...custom, [step]: date } });
    setDateStep(step === 'start' ? 'end' : null);
  };

  return (
    <Screen>
      <ScreenHeader
        title="线索客户统计"
        onBack={back}
        actions={isLoading ? [] : [{ label: '导出', icon: 'download', onPress: exportNow }]}
      />
      {isLoading ? (
        <Loading text="" />
      ) : (
        <ScrollView contentContainerStyle={styles.page}>
          <View style={styles.ranges}>
            {RANGES.map((key) => (
              <Chip
                key={key}
                label={COUNTER_RANGES[key]}
                selected={key === range}
                onPress={() => key !== range && setChoice({ custom, range: key })}
              />
            ))}
            <Chip
              icon="calendar-days"
              label="自定义"
              selected={range === 'custom'}
              onPress={() => setDateStep('start')}
            />
            {range === 'custom' && (
              <Text
                variant="small"
                color={colors.textSecondary}
              >{`${toLocalDateKey(custom.start)} ~ ${toLocalDateKey(custom.end)}`}</Text>
            )}
          </View>
          {!read && <FailureBanner inset onRetry={retry} />}
          {read?.isWhole === false && <StaleDataBanner inset onRetry={retry} />}
          <View style={styles.cards}>
            {COUNTERS.map(({ field, label }) => (
              <View key={field} style={styles.card}>
                <StatTile
                  look="edge"
                  label={label}
                  value={read?.counters[field] ?? UNKNOWN_FIGURE}
                  color={hues[TONES[field]].strong}
                />
              </View>
            ))}
          </View>
          <Button label="导出统计报表" icon="download" onPress={exportNow} />
        </ScrollView>
      )}
      {dateStep && (
        <DateDialog
          key={dateStep}
          title={dateStep === 'start' ? '选择开始日期' : '选择结束日期'}
          first={custom[dateStep]}
          onConfirm={(date) => confirmDate(dateStep, date)}
          onClose={() => setDateStep(null)}
        />
      )}
    </Screen>
  );
}

interface DateDialogProps {
  title: string;
  first: Date;
  onConfirm: (date: Date) => void;
  onClose: () => void;
}

function DateDialog({ title, first, onConfirm, onClose }: DateDialogProps) {
  const [date, setDate] = useState(first);
  const [isPicking, setPicking] = useState(false);
  return (
    <CardDialog
      title={title}
      onClose={onClose}
      buttons={[
        { label: '取消', onPress: onClose },
        { label: '确定', onPress: () => onConfirm(date) },
      ]}
    >
      <PickerField icon="calendar-days" text={toLocalDateKey(date)} onPress={() => setPicking(true)} />
      <BottomSheetDatePicker
        visible={isPicking}
        mode="date"
        value={date}
        onConfirm={(picked) => {
          setDate(picked);
          setPicking(false);
        }}
        onCancel={() => setPicking(false)}
      />
    </CardDialog>
  );
}

const styles = StyleSheet.create({
  page: { padding: space.l, paddingTop: space.s, gap: space.m },
  ranges: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: space.s },
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  card: { flexDirection: 'row', flexGrow: 1, flexBasis: '40%' },
});
