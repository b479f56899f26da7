import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import type { StatsFilterHandover } from '@/features/customers';
import { colors, Dot, hues, Section, space, Text, Touchable } from '@/ui';

import { handoverOf, type StatCardData } from './statCards';

/** Characters that fit beside the dot in a quarter of a small screen. Two digits count as one. */
const QUARTER_LABEL = 5;
const HALF_LABEL = 10;

/** Puts four items in a row, or fewer if their labels wouldn't fit. */
function widthFor(labels: string[]) {
  const longest = Math.max(...labels.map((label) => label.replace(/\d\d/g, '十').length));
  if (longest <= QUARTER_LABEL) return styles.quarter;
  return longest <= HALF_LABEL ? styles.half : styles.whole;
}

export function StatCard({
  card,
  onOpen,
}: {
  card: StatCardData;
  onOpen: (handover: StatsFilterHandover) => unknown;
}) {
  const { title, icon, tone, items, filterKey, isNotes, isUnknown } = card;
  const { bright, strong } = hues[tone];
  const width = widthFor(items.map(({ label }) => label));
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
              aria-label={`${label} ${isUnknown ? UNKNOWN_FIGURE : count}`}
              disabled={!filterKey}
              onPress={filterKey && (() => onOpen(handoverOf(filterKey, label)))}
              style={[styles.item, width]}
            >
              <View style={[styles.label, width === styles.whole && styles.shrink]}>
                <Dot color={bright} size={DOT} />
                <Text
                  variant="caption"
                  color={colors.textSecondary}
                  textBreakStrategy="balanced"
                  style={styles.shrink}
                >
                  {label}
                </Text>
              </View>
              <Text variant="title" color={count > 0 ? strong : colors.textMuted}>
                {isUnknown ? UNKNOWN_FIGURE : count}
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
  // Keeps the figures level when a label takes two lines.
  item: { alignItems: 'center', justifyContent: 'space-between', paddingVertical: space.s + 2 },
  quarter: { width: '25%' },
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
