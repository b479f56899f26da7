import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, radius, space, textStyles } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { ProgressBar } from '../feedback/busy';
import { Stripe } from './ListCard';

type StatTileProps = {
  label: string;
  value: string | number;
  /** Colour of the value; the label stays grey. */
  color?: string;
  icon?: IconName;
  onPress?: () => unknown;
  /** *edge*: a white card with a coloured left edge. *headline*: the same with its label on top, four to a row. */
  look?: 'plain' | 'edge' | 'headline';
};

/** Characters that fit into a third of the screen at full size. */
const LONGEST_FIGURE = 5;

/** A figure over its label; tiles of a row share its width. */
export function StatTile({
  label,
  value,
  color = colors.text,
  icon,
  onPress,
  look = 'plain',
}: StatTileProps) {
  const isHeadline = look === 'headline';
  const isLong = String(value).length > LONGEST_FIGURE - (isHeadline ? 1 : 0);
  const edge = look !== 'plain' && [styles.edge, isHeadline && styles.headline];
  const content = (
    <>
      {look !== 'plain' && <Stripe color={color} />}
      <Text variant="figure" color={color} numberOfLines={1} style={[styles.value, isLong && styles.long]}>
        {value}
      </Text>
      <View style={styles.label}>
        {icon && <Icon name={icon} size={12} color={color} />}
        <Text
          variant="small"
          color={colors.textMuted}
          align={look === 'edge' ? 'left' : 'center'}
          textBreakStrategy="balanced"
          style={styles.labelText}
        >
          {label}
        </Text>
      </View>
    </>
  );
  if (!onPress) return <View style={[styles.tile, edge]}>{content}</View>;
  return (
    <Touchable onPress={onPress} aria-label={`${label} ${value}`} style={[styles.tile, edge]}>
      {content}
    </Touchable>
  );
}

type BarRowProps = {
  label: string;
  count: number | string;
  /** From 0 to 100. */
  percent: number;
  /** Shown in place of the rounded percentage; the empty text leaves it out. */
  percentText?: string;
  color?: string;
  onPress?: () => unknown;
};

/** One bar of a bar chart, with its label and count. */
export function BarRow({
  label,
  count,
  percent,
  percentText,
  color = hues.primary.bright,
  onPress,
}: BarRowProps) {
  const content = (
    <>
      <View style={styles.barTexts}>
        <Text numberOfLines={2} style={styles.barLabel}>
          {label}
        </Text>
        <Text strong>{count}</Text>
        {percentText !== '' && (
          <Text variant="small" color={colors.textMuted} align="right" style={styles.percent}>
            {percentText ?? `${Math.round(percent)}%`}
          </Text>
        )}
      </View>
      <ProgressBar value={percent / 100} color={color} label={label} />
    </>
  );
  if (!onPress) return <View style={styles.barRow}>{content}</View>;
  return (
    <Touchable onPress={onPress} aria-label={`${label} ${count}`} style={styles.barRow}>
      {content}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  // Aligned to the top, so that the numbers of a row stay level when one of the labels needs two lines.
  tile: {
    flex: 1,
    minWidth: 0,
    minHeight: 68,
    alignItems: 'center',
    padding: space.s,
    paddingTop: space.s + 2,
  },
  edge: {
    alignItems: 'flex-start',
    paddingLeft: space.m,
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.card,
    overflow: 'hidden',
  },
  headline: { flexDirection: 'column-reverse', alignItems: 'center', paddingLeft: space.xs, paddingRight: 0 },
  value: { maxWidth: '100%' },
  long: { fontSize: textStyles.title.fontSize },
  label: { flexDirection: 'row', alignItems: 'center', gap: space.xs, maxWidth: '100%' },
  labelText: { flexShrink: 1 },
  barRow: { gap: 6, minHeight: MIN_TOUCH_SIZE, justifyContent: 'center' },
  barTexts: { flexDirection: 'row', alignItems: 'baseline', gap: space.s },
  barLabel: { flex: 1 },
  percent: { minWidth: 40 },
});
