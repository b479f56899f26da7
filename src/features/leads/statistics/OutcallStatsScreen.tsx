import { useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnFocus, useOnNetworkBack, useOnNewDay } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { FailureBanner, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { Button, Chip, colors, fixed, Screen, ScreenHeader, space, Text } from '@/ui';

import { Figures } from './Figures';
import { LeadStatistics } from './LeadStatistics';
import { RangeDialog } from './RangeDialog';
import { RANGE_LABELS, type RangeKey, rangeLabel } from './ranges';

const CHIP_ROWS: readonly (readonly RangeKey[])[] = [
  ['all', 'today', 'yesterday', 'week'],
  ['month', 'last_month', 'year', 'custom'],
];
const CHOSEN = { bg: fixed.blue, text: colors.onStrong };

export function OutcallStatsScreen() {
  const router = useSafeRouter();
  const goBack = useNetBack('/outcall-list');
  const [statistics] = useState(() => new LeadStatistics());
  const { rangeKey, customStart, customEnd, isLoading, counted } = useWatched(statistics);
  const [isPickingDays, setPickingDays] = useState(false);

  useOnFocus(() => {
    void statistics.recount();
    return () => statistics.leave();
  });
  useOnNetworkBack(() => counted?.isWhole || statistics.recount());
  useOnNewDay(() => statistics.recount());

  const choose = (key: RangeKey) =>
    key === 'custom' ? setPickingDays(true) : void statistics.recount({ rangeKey: key });
  const handleExport = () => statistics.handleExport();

  return (
    <Screen still statusBarStyle="light">
      <ScreenHeader
        tone="blue"
        title="线索客户统计"
        onBack={goBack}
        actions={[{ label: '导出', icon: 'file-export', onPress: handleExport }]}
      />
      <View style={styles.ranges}>
        {CHIP_ROWS.map((keys) => (
          <View key={keys[0]} style={styles.chips}>
            {keys.map((key) => (
              <View key={key} style={styles.fill}>
                <Chip
                  label={RANGE_LABELS[key]}
                  selected={key === rangeKey}
                  colors={CHOSEN}
                  onPress={() => choose(key)}
                />
              </View>
            ))}
          </View>
        ))}
        <Text variant="small" color={colors.textMuted}>
          {`统计范围：${counted && !isLoading ? counted.label : rangeLabel(rangeKey, customStart, customEnd)}`}
        </Text>
      </View>
      {isLoading ? (
        <ActivityIndicator size="large" color={fixed.blue} aria-label="加载中" style={styles.fill} />
      ) : (
        <ScrollView contentContainerStyle={styles.column}>
          {!counted && <FailureBanner inset onRetry={() => statistics.recount()} />}
          {counted?.isWhole === false && <StaleDataBanner inset onRetry={() => statistics.recount()} />}
          <Figures
            stats={counted?.stats ?? null}
            onOpen={(filter) => statistics.drillDown(filter, () => router.push('/outcall-list'))}
          />
          <Button label="导出统计报表" icon="file-export" onPress={handleExport} />
        </ScrollView>
      )}
      {isPickingDays && (
        <RangeDialog
          days={{ customStart, customEnd }}
          onChange={(changes) => void statistics.recount(changes)}
          onClose={() => setPickingDays(false)}
        />
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  ranges: {
    paddingHorizontal: space.l,
    paddingVertical: space.xs,
    backgroundColor: colors.surface,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  chips: { flexDirection: 'row', gap: 6 },
  column: { gap: space.m, padding: space.l },
});
