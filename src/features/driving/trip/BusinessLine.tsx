import { StyleSheet, View } from 'react-native';

import { numberOrNull } from '@/records/base/fields';
import type { FuelRecord } from '@/records/driving';
import { Badge, colors, hues, space, Text } from '@/ui';

import { textOf } from '../values';

interface BusinessLineProps {
  trip: Pick<FuelRecord, 'destination' | 'highway_mileage' | 'toll_fee'>;
  /** Unit shown after the highway distance. */
  unit: string;
  more?: string | false;
}

/** Destination, highway distance and tolls of a business trip. */
export function BusinessLine({ trip, unit, more }: BusinessLineProps) {
  const highway = numberOrNull(trip.highway_mileage);
  const toll = numberOrNull(trip.toll_fee);
  const facts = [
    trip.destination && `目的地：${textOf(trip.destination)}`,
    highway !== null && `高速 ${highway}${unit}`,
    toll !== null && `过路费 ¥${toll}`,
    more,
  ];
  return (
    <View style={styles.line}>
      <Badge label="出差" bg={hues.purple.tint} text={hues.purple.strong} />
      {facts.filter(Boolean).map((fact, at) => (
        <Text key={at} variant="small" color={colors.textSecondary} style={styles.fact}>
          {fact}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: space.s,
    rowGap: space.xs,
  },
  fact: { flexShrink: 1 },
});
