import { type ReactNode, useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';

import { CountBadge, Dot } from '../basics/badges';
import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, iconSize, MIN_TOUCH_SIZE, radius, shadow, space, type Tone } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

/** Controls that float over a map. */

const BUTTON_SIZE = 52;
/** Width of the button column at the right edge. Other controls have to end to the left of it. */
export const MAP_BUTTON_COLUMN_WIDTH = BUTTON_SIZE + space.m + space.s;

type MapButtonProps = {
  icon: IconName;
  label: string;
  /** May return a promise: the button shows a spinner until it settles. */
  onPress: () => unknown;
  /** Highlights the button while the mode that it switches is on. */
  active?: boolean;
  count?: number;
};

/** Button over a map. Several of them form a column at the right edge. */
export function MapButton({ icon, label, onPress, active, count = 0 }: MapButtonProps) {
  const [busy, setBusy] = useState(false);
  const color = active ? colors.onStrong : hues.primary.strong;
  return (
    <Touchable
      onPress={onPress}
      onBusy={setBusy}
      aria-label={label}
      aria-busy={busy}
      aria-pressed={active}
      style={[styles.floating, styles.button, active && styles.active]}
    >
      {busy ? (
        <ActivityIndicator size="small" color={color} />
      ) : (
        <Icon name={icon} size={iconSize.button} color={color} />
      )}
      <Text variant="caption" color={active ? color : colors.textSecondary} maxFontSizeMultiplier={1}>
        {label}
      </Text>
      <View style={styles.count} pointerEvents="none">
        <CountBadge count={count} />
      </View>
    </Touchable>
  );
}

type MapPillProps = { text: string; tone?: Tone; icon?: IconName; onPress?: () => unknown };

const PILL_HEIGHT = 28;

/** Count or status over a map. Without `onPress`, touches pass through to the map. */
export function MapPill({ text, tone = 'neutral', icon, onPress }: MapPillProps) {
  const color = hues[tone].strong;
  const content: ReactNode = (
    <>
      {icon && <Icon name={icon} size={12} color={color} />}
      <Text variant="badge" color={color} textBreakStrategy="balanced" style={styles.shrink}>
        {text}
      </Text>
    </>
  );
  return onPress ? (
    <Touchable
      onPress={onPress}
      aria-label={text}
      hitSlop={(MIN_TOUCH_SIZE - PILL_HEIGHT) / 2}
      style={[styles.floating, styles.pill]}
    >
      {content}
    </Touchable>
  ) : (
    <View style={[styles.floating, styles.pill]} pointerEvents="none">
      {content}
    </View>
  );
}

export type MapLegendRow = { key: string; color: string; label: string; count?: number };

export type MapLegendProps = { title: string; rows: readonly MapLegendRow[]; emptyText?: string };

/** Explains the colours on a map. Scrolls when it is long. */
export function MapLegend({ title, rows, emptyText }: MapLegendProps) {
  return (
    <View style={[styles.floating, styles.legend]} role="list" aria-label={title}>
      <Text variant="caption" strong>
        {title}
      </Text>
      <ScrollView style={styles.rows}>
        {rows.map(({ key, color, label, count }) => (
          <View key={key} style={styles.row} role="listitem">
            <Dot color={color} />
            <Text variant="caption" color={colors.textSecondary} numberOfLines={1} style={styles.label}>
              {label}
            </Text>
            {count !== undefined && (
              <Text variant="caption" strong>
                {count}
              </Text>
            )}
          </View>
        ))}
        {rows.length === 0 && (
          <Text variant="caption" color={colors.textMuted}>
            {emptyText}
          </Text>
        )}
      </ScrollView>
    </View>
  );
}

const LEGEND_ROW = 20;
/** The half row shows that the legend can be scrolled. */
const LEGEND_ROWS_SEEN = 8.5;

const styles = StyleSheet.create({
  floating: { backgroundColor: colors.surface, ...shadow.float },
  button: {
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 2,
    borderRadius: radius.card,
  },
  active: { backgroundColor: hues.primary.strong },
  count: { position: 'absolute', top: -space.xs, right: -space.xs },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    maxWidth: '100%',
    minHeight: PILL_HEIGHT,
    paddingHorizontal: space.m,
    borderRadius: radius.pill,
  },
  shrink: { flexShrink: 1 },
  legend: { maxWidth: 160, gap: 2, padding: space.s, borderRadius: radius.field },
  rows: { flexGrow: 0, maxHeight: LEGEND_ROW * LEGEND_ROWS_SEEN },
  row: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: LEGEND_ROW },
  label: { flexGrow: 1, flexShrink: 1 },
});
