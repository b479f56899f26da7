import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { toLocalDateKey } from '@/core/lib/dateKeys';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { toDate } from '@/core/lib/moments';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import {
  BottomSheetDatePicker,
  Button,
  ChipRow,
  colors,
  hues,
  type IconName,
  radius,
  space,
  StatTile,
  Text,
  type Tone,
} from '@/ui';

import { VISIT_PERIODS, type VisitPeriod, type VisitSpan } from '../../counting/periods';
import type { VisitTotals, VisitTypeFilter } from '../../counting/visitRows';
import { cardParts } from './VisitLines';

const PERIOD_CHIPS = Object.entries(VISIT_PERIODS).map(([value, label]) => ({
  value: value as VisitPeriod,
  label,
}));

const COUNTERS: {
  type: VisitTypeFilter;
  label: string;
  icon: IconName;
  tone: Tone;
  count: keyof VisitTotals;
}[] = [
  { type: 'onsite', label: '实地拜访', icon: 'person-walking', tone: 'success', count: 'onsiteTotal' },
  { type: 'phone', label: '电话拜访', icon: 'phone', tone: 'primary', count: 'phoneTotal' },
  { type: 'all', label: '总拜访', icon: 'clipboard-list', tone: 'purple', count: 'total' },
];

interface VisitCardTopProps {
  span: VisitSpan;
  /** Dates of the span, such as "12/14 ~ 12/17". */
  days: string;
  onSpan: (changes: Partial<VisitSpan>) => void;
  totals: VisitTotals | null;
  visitType: VisitTypeFilter;
  onVisitType: (pressed: VisitTypeFilter) => void;
  isSummary: boolean;
  onSwitchMode: () => void;
}

/** Top of the visit card, with the period and the totals. */
export function VisitCardTop({
  span,
  days,
  onSpan,
  totals,
  visitType,
  onVisitType,
  ...mode
}: VisitCardTopProps) {
  const router = useSafeRouter();
  const [picking, setPicking] = useState<'customStart' | 'customEnd' | null>(null);
  return (
    <View style={cardParts.top}>
      <View style={styles.line}>
        <Text variant="emphasis" role="heading" style={styles.grow}>
          客户拜访统计
        </Text>
        <Button
          label="分享设置"
          icon="gear"
          kind="text"
          small
          onPress={() => router.push('/share-settings')}
        />
      </View>
      <ChipRow
        fill
        options={PERIOD_CHIPS}
        value={span.period}
        onChange={(period) => {
          onSpan({ period });
          if (period === 'custom') setPicking('customStart');
        }}
      />
      <View style={styles.line}>
        <Text variant="small" color={colors.textMuted} style={styles.grow}>{`统计区间：${days}`}</Text>
        <Button
          label={mode.isSummary ? '切换明细' : '切换汇总'}
          kind="text"
          small
          repeat
          onPress={mode.onSwitchMode}
        />
      </View>
      <View style={styles.counters}>
        {COUNTERS.map(({ type, tone, count, ...tile }) => {
          const { tint, bright, strong } = hues[tone];
          return (
            <View
              key={type}
              style={[styles.counter, type === visitType && { backgroundColor: tint, borderColor: bright }]}
            >
              <StatTile
                {...tile}
                value={totals?.[count] ?? UNKNOWN_FIGURE}
                color={strong}
                onPress={() => onVisitType(type)}
              />
            </View>
          );
        })}
      </View>
      {picking && (
        <BottomSheetDatePicker
          key={picking}
          visible
          mode="date"
          title={picking === 'customStart' ? '选择开始日期' : '选择结束日期'}
          value={toDate(span[picking])}
          minimumDate={picking === 'customEnd' ? toDate(span.customStart) : undefined}
          onConfirm={(day) => {
            onSpan({ [picking]: toLocalDateKey(day) });
            setPicking(picking === 'customStart' ? 'customEnd' : null);
          }}
          onCancel={() => setPicking(null)}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', minHeight: 40, marginRight: -space.s },
  grow: { flex: 1 },
  counters: { flexDirection: 'row', gap: space.s, paddingBottom: space.xs },
  counter: {
    flex: 1,
    flexDirection: 'row',
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.field,
  },
});
