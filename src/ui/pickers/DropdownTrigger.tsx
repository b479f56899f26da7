import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Dot } from '../basics/badges';
import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, space, textStyles } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { fieldBox } from '../controls/TextField';

type DropdownTriggerProps = {
  text: string;
  /** Highlights the field, because its value differs from the default. */
  isChanged?: boolean;
  /** The text is a placeholder. */
  isEmpty?: boolean;
  isOpen?: boolean;
  onPress: () => void;
  /** Makes the field smaller, for a bar of filters. */
  compact?: boolean;
  mark?: { icon?: IconName; color?: string };
  label?: string;
  fontSize?: number;
  style?: StyleProp<ViewStyle>;
};

/** The field that opens a list or a picker of its own. */
export function DropdownTrigger({
  text,
  isChanged,
  isEmpty,
  isOpen,
  onPress,
  compact,
  mark,
  label,
  fontSize = textStyles[compact ? 'small' : 'field'].fontSize,
  style,
}: DropdownTriggerProps) {
  const color = isChanged ? hues.primary.strong : isEmpty ? colors.textMuted : colors.text;
  return (
    <Touchable
      onPress={onPress}
      repeat
      aria-expanded={isOpen}
      aria-label={label ? `${label} ${text}` : text}
      hitSlop={compact ? COMPACT_SLOP : undefined}
      style={[fieldBox, styles.trigger, compact && styles.compact, isChanged && styles.changed, style]}
    >
      {isChanged && <Dot color={hues.primary.bright} size={6} />}
      {mark?.icon && <Icon name={mark.icon} size={14} color={color} />}
      {mark?.color && <Dot color={mark.color} />}
      <Text
        numberOfLines={1}
        allowFontScaling={false}
        strong={isChanged}
        color={color}
        style={[styles.text, { fontSize }]}
      >
        {text}
      </Text>
      <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={11} color={colors.textMuted} />
    </Touchable>
  );
}

const COMPACT_HEIGHT = 40;
const COMPACT_SLOP = (MIN_TOUCH_SIZE - COMPACT_HEIGHT) / 2;

const styles = StyleSheet.create({
  trigger: { gap: space.s, paddingHorizontal: space.m },
  compact: { minHeight: COMPACT_HEIGHT, gap: space.xs, paddingHorizontal: space.s },
  changed: { backgroundColor: hues.primary.tint, borderColor: hues.primary.bright },
  text: { flex: 1 },
});
