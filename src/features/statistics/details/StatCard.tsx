import { StyleSheet, useWindowDimensions, View } from 'react-native';

import type { StatsFilterHandover } from '@/features/customers';
import { colors, Dot, hues, Section, space, Text, Touchable } from '@/ui';

import { handoverOf, type StatCardData } from './statCards';

/** Characters that a part of the card holds beside the dot; two digits are as wide as one. */
const QUARTER_LABEL = 4;
const THIRD_LABEL = 5;
const HALF_LABEL = 10;
/** From this width of the screen on, a quarter holds as much as a third of a small one. */
const WIDE_SCREEN = 390;

/** Four to a row, fewer where the labels could else not be told apart. */
function widthFor(labels: string[], screenWidth: number) {
  const longest = Math.max(...labels.map((label) => label.replace(/\d\d/g, '十').length));
  if (longest <= QUARTER_LABEL) return styles.quarter;
  if (longest <= THIRD_LABEL) return screenWidth < WIDE_SCREEN ? styles.third : styles.quarter;
  return longest <= HALF_LABEL ? styles.half : styles.whole;
}

export function StatCard({
  card,
  onOpen,
}: {
  card: StatCardData;
  onOpen: (handover: StatsFilterHandover) => unknown;
}) {
  const { title, icon, tone, items, filterKey, isNotes } = card;
  const { bright, strong } = hues[tone];
  const screen = useWindowDimensions();
  const labels = items.map(({ label }) => label);
  const width = widthFor(labels, screen.width);
  return (
    <Section title={title} icon={icon} iconColor={bright}>
      {items.length === 0 && (
        <Text color={colors.textMuted} align="center" style={styles.empty}>
          {isNotes ? '暂无拜访备注' : '暂无数据'}
        </Text>
      )}
      {isNotes ? (
        items.map(({ label }) => (
          <View key={label} style={styles.note}>
            <Dot color={bright} size={DOT} />
            <Text numberOfLines={2} color={colors.textSecondary} style={styles.shrink}>
              {label}
            </Text>
          </View>
        ))
      ) : (
        <View style={styles.items}>
          {items.map(({ label, count }) => (
            <Touchable
              key={label}
              aria-label={`${label} ${count}`}
              disabled={!filterKey}
              onPress={filterKey && (() => onOpen(handoverOf(filterKey, label)))}
              style={[styles.item, width]}
            >
              <View style={[styles.label, width === styles.whole && styles.shrink]}>
                <Dot color={bright} size={DOT} />
                <Text variant="small" color={colors.textSecondary} numberOfLines={1} style={styles.shrink}>
                  {label}
                </Text>
              </View>
              <Text variant="title" color={count > 0 ? strong : colors.textMuted}>
                {count}
              </Text>
            </Touchable>
          ))}
        </View>
      )}
    </Section>
  );
}

const DOT = 6;

const styles = StyleSheet.create({
  items: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -space.s },
  item: { alignItems: 'center', paddingVertical: space.s + 2 },
  quarter: { width: '25%' },
  third: { width: '33.3%' },
  half: { width: '50%' },
  whole: {
    width: '100%',
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: space.s,
    paddingHorizontal: space.s,
  },
  label: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: space.xs },
  note: { flexDirection: 'row', alignItems: 'center', gap: space.s, paddingVertical: space.xs },
  shrink: { flexShrink: 1 },
  empty: { padding: space.m },
});
