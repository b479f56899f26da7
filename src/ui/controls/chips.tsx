import { ScrollView, StyleSheet, View } from 'react-native';

import { Dot } from '../basics/badges';
import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { type ColorPair, colors, hues, MIN_TOUCH_SIZE, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

type ChipProps = {
  label: string;
  selected?: boolean;
  onPress?: () => void;
  onLongPress?: () => void;
  /** Colours while selected; blue by default. */
  colors?: ColorPair;
  dot?: string;
  icon?: IconName;
  disabled?: boolean;
  /** Lets the chip grow to fill its row. */
  fill?: boolean;
};

const HEIGHT = 36;
const NARROW_GAP = 6;
const NARROW_REACH = NARROW_GAP / 2;
const LONG_PRESS_MS = 350;

/** The chip is 36 high, its touch area 44. */
export function Chip({
  label,
  selected,
  onPress,
  onLongPress,
  colors: own,
  dot,
  icon,
  disabled,
  fill,
}: ChipProps) {
  const chosen = own ?? { bg: hues.primary.strong, text: colors.onStrong };
  const text = selected ? chosen.text : colors.textSecondary;
  const content = (
    <>
      {dot && <Dot color={dot} />}
      {icon && <Icon name={icon} size={14} color={text} />}
      <Text
        variant={fill ? 'small' : 'body'}
        color={text}
        strong={selected}
        align="center"
        textBreakStrategy="balanced"
        style={styles.label}
      >
        {label}
      </Text>
    </>
  );
  const background = selected && { backgroundColor: chosen.bg, borderColor: own ? own.text : chosen.bg };
  if (onPress || onLongPress) {
    return (
      <Touchable
        onPress={onPress}
        onLongPress={onLongPress}
        delayLongPress={LONG_PRESS_MS}
        repeat
        disabled={disabled}
        hitSlop={fill ? NARROW_REACH : undefined}
        aria-pressed={selected}
        aria-label={label}
        style={[styles.touch, fill && styles.share, disabled && styles.dimmed]}
      >
        <View style={[styles.chip, fill && styles.narrow, background]}>{content}</View>
      </Touchable>
    );
  }
  return (
    <View style={styles.touch}>
      <View style={[styles.chip, background]}>{content}</View>
    </View>
  );
}

export type ChipOption<Value extends string> = {
  value: Value;
  label: string;
  colors?: ColorPair;
  dot?: string;
  icon?: IconName;
};

type Single<Value extends string> = { multi?: false; value: Value | null; onChange: (value: Value) => void };
type Multi<Value extends string> = {
  multi: true;
  value: readonly Value[];
  onChange: (value: Value[]) => void;
};

type ChipRowProps<Value extends string> = {
  options: readonly ChipOption<Value>[];
  /** Wraps onto more lines; otherwise the row scrolls sideways. */
  wrap?: boolean;
  /** Up to six short values, such as periods, fill one line even on a small phone. */
  fill?: boolean;
  disabled?: boolean;
} & (Single<Value> | Multi<Value>);

/** Selects one or several of a few values. */
export function ChipRow<Value extends string>(props: ChipRowProps<Value>) {
  const { options, wrap = true, fill, disabled } = props;
  const isChosen = (value: Value) => (props.multi ? props.value.includes(value) : props.value === value);
  const press = (value: Value) => {
    if (!props.multi) props.onChange(value);
    else
      props.onChange(
        isChosen(value) ? props.value.filter((other) => other !== value) : [...props.value, value],
      );
  };
  const chips = options.map(({ value, ...option }) => (
    <Chip
      key={value}
      {...option}
      selected={isChosen(value)}
      onPress={() => press(value)}
      disabled={disabled}
      fill={fill}
    />
  ));
  if (wrap) return <View style={[styles.wrapped, fill && styles.close]}>{chips}</View>;
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.scroller}
      contentContainerStyle={styles.row}
    >
      {chips}
    </ScrollView>
  );
}

type CycleChipProps<Value extends string> = {
  /** The first option means that nothing is selected. */
  options: readonly ChipOption<Value>[];
  value: Value;
  onChange: (value: Value) => void;
};

/** Chip that switches to the next value with each tap. */
export function CycleChip<Value extends string>({ options, value, onChange }: CycleChipProps<Value>) {
  const index = Math.max(
    0,
    options.findIndex((option) => option.value === value),
  );
  const current = options[index];
  const next = options[(index + 1) % options.length];
  if (!current || !next) return null;
  return <Chip {...current} icon="rotate" selected={index > 0} onPress={() => onChange(next.value)} />;
}

const styles = StyleSheet.create({
  touch: { minHeight: MIN_TOUCH_SIZE, justifyContent: 'center', flexShrink: 0, maxWidth: '100%' },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minHeight: HEIGHT,
    paddingHorizontal: 14,
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.pill,
  },
  share: { flexGrow: 1 },
  narrow: { paddingHorizontal: 6 },
  close: { columnGap: NARROW_GAP },
  dimmed: { opacity: 0.5 },
  label: { flexShrink: 1 },
  wrapped: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
  scroller: { flexGrow: 0 },
  row: { gap: space.s },
});
