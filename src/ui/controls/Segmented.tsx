import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, iconSize, MIN_TOUCH_SIZE, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

export type SegmentedOption<Value extends string> = {
  value: Value;
  label: string;
  icon?: IconName;
  /** Colour while selected; blue by default. */
  color?: string;
};

type SegmentedProps<Value extends string> = {
  options: readonly SegmentedOption<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** *fill*: two or three short values; *underline*: tabs of a screen; *card*: two large choices with icon. */
  look?: 'fill' | 'underline' | 'card';
};

/** Selects one of a few values, all of which are visible. */
export function Segmented<Value extends string>({
  options,
  value,
  onChange,
  look = 'fill',
}: SegmentedProps<Value>) {
  return (
    <View style={[styles.row, rows[look]]} role="tablist">
      {options.map((option) => {
        const selected = option.value === value;
        const accent = option.color ?? hues.primary.strong;
        const text = selected ? accent : colors.textSecondary;
        const isCard = look === 'card';
        return (
          <Touchable
            key={option.value}
            role="tab"
            aria-selected={selected}
            aria-label={option.label}
            repeat
            onPress={() => onChange(option.value)}
            style={[styles.item, items[look], selected && chosen(look, accent)]}
          >
            {option.icon && (
              <Icon name={option.icon} size={isCard ? iconSize.tab : iconSize.row} color={text} />
            )}
            <Text
              variant={isCard ? 'emphasis' : 'body'}
              strong={selected}
              // The colours of the visit types are too pale for text in sunlight.
              color={isCard && selected ? colors.text : text}
              align="center"
              textBreakStrategy="balanced"
            >
              {option.label}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

function chosen(look: NonNullable<SegmentedProps<string>['look']>, accent: string) {
  if (look === 'fill') return styles.chosenFill;
  if (look === 'underline') return { borderBottomColor: accent };
  return { borderColor: accent, backgroundColor: `${accent}14` };
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  item: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    paddingHorizontal: space.s,
  },
  chosenFill: { backgroundColor: colors.surface, boxShadow: '0 1px 3px rgba(0, 0, 0, 0.12)' },
});

const rows = StyleSheet.create({
  fill: { padding: 3, backgroundColor: colors.border, borderRadius: radius.field },
  underline: { backgroundColor: colors.surface, borderBottomWidth: 1, borderBottomColor: colors.border },
  card: { gap: space.m },
});

const items = StyleSheet.create({
  fill: { minHeight: MIN_TOUCH_SIZE - 6, borderRadius: radius.field - 2 },
  underline: {
    minHeight: MIN_TOUCH_SIZE,
    borderBottomWidth: 2,
    borderBottomColor: 'transparent',
    marginBottom: -1,
  },
  card: {
    flexDirection: 'column',
    minHeight: 84,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.card,
    backgroundColor: colors.surface,
  },
});
