import { StyleSheet, View } from 'react-native';

import { VEHICLE_TYPES, vehicleLabel } from '@/records/driving';
import { colors, hues, Section, space, Text } from '@/ui';

import { vehicleHue } from '../trip/tripFields';
import { yuan } from '../values';
import type { FuelSummary } from './summary';

const km = (distance: number) => `${distance.toFixed(1)}km`;

export function SummaryCard({ title, summary }: { title: string; summary: FuelSummary }) {
  return (
    <Section title={title}>
      <View style={styles.line}>
        <View style={styles.pair}>
          <Figure label="记录数" value={String(summary.records_count)} />
          <Figure label="总里程" value={km(summary.total_mileage)} />
        </View>
        <View style={styles.pair}>
          <Figure label="总费用" value={yuan(summary.total_cost)} color={hues.primary.strong} />
          <Figure label="每人" value={yuan(summary.per_person_cost)} color={hues.primary.strong} />
        </View>
      </View>
      <View style={[styles.vehicles, styles.ruled]}>
        {VEHICLE_TYPES.map((kind) => {
          const { count, mileage, cost } = summary.by_vehicle[kind];
          return (
            <View key={kind} style={styles.vehicle}>
              <Text variant="badge" color={vehicleHue(kind).strong}>
                {`${vehicleLabel(kind)} ${count} 次`}
              </Text>
              <Text variant="small" color={colors.textSecondary}>
                {`${km(mileage)} · ${yuan(cost)}`}
              </Text>
            </View>
          );
        })}
      </View>
      <View style={[styles.line, styles.ruled]}>
        <View style={styles.pair}>
          <Figure label="高速里程" value={km(summary.total_highway_mileage)} minor />
          <Figure label="普通行驶" value={km(summary.total_self_mileage)} minor />
        </View>
        <View style={styles.pair}>
          <Figure label="高速报销费" value={yuan(summary.total_highway_reimburse)} minor />
          <Figure label="收费站合计" value={yuan(summary.total_toll_fee)} minor />
        </View>
      </View>
      <Text variant="caption" color={colors.textMuted} numberOfLines={2} style={styles.note}>
        {`口径备注：总里程 = 高速里程 + 普通行驶（国道等）里程；高速报销费 = 高速里程 × ¥${summary.rates.highway_rate}/km（单价后台参数可改）；收费站合计为行程记录里填写的高速过路费总额。`}
      </Text>
    </Section>
  );
}

/** Grows with its amount, which is never cut off. When four don't fit side by side, they wrap in pairs. */
function Figure({
  label,
  value,
  color,
  minor,
}: {
  label: string;
  value: string;
  color?: string;
  minor?: boolean;
}) {
  return (
    <View style={styles.figure}>
      <Text variant={minor ? 'badge' : 'emphasis'} color={color}>
        {value}
      </Text>
      <Text variant="small" color={colors.textMuted}>
        {label}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s, paddingVertical: space.s },
  ruled: { borderTopWidth: 1, borderTopColor: colors.border },
  pair: { flexDirection: 'row', flexGrow: 1, gap: space.s },
  figure: { flexGrow: 1, alignItems: 'center' },
  vehicles: { gap: space.xs, paddingVertical: space.s },
  vehicle: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: space.s },
  note: { marginBottom: space.s },
});
