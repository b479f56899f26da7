import { StyleSheet, View } from 'react-native';

import { Dot } from '../basics/badges';
import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

type OptionRowProps = {
  label: string;
  icon?: IconName;
  /** Colour of a dot before the label. */
  dot?: string;
  selected?: boolean;
  /** Hides the check mark of a selected option. */
  unmarked?: boolean;
  small?: boolean;
  onPress: () => void;
};

/** One of the values in the list of a picker. */
export function OptionRow({ label, icon, dot, selected, unmarked, small, onPress }: OptionRowProps) {
  const color = selected ? hues.primary.strong : colors.text;
  return (
    <Touchable
      role="radio"
      aria-checked={!!selected}
      aria-label={label}
      repeat
      onPress={onPress}
      style={[styles.row, small && styles.small, selected && styles.selected]}
      pressedStyle={styles.pressed}
    >
      {icon && (
        <View style={[styles.icon, small && styles.smallIcon]}>
          <Icon name={icon} size={small ? 12 : 14} color={color} />
        </View>
      )}
      {dot && <Dot color={dot} />}
      <Text variant={small ? 'small' : 'body'} strong={selected} color={color} style={styles.label}>
        {label}
      </Text>
      {selected && !unmarked && <Icon name="check" size={14} color={hues.primary.strong} />}
    </Touchable>
  );
}

const ICON_BOX = 26;
const SMALL_ICON_BOX = 18;

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.m,
    paddingVertical: space.s,
  },
  small: { gap: 6, paddingHorizontal: space.s },
  selected: { backgroundColor: hues.primary.tint },
  pressed: { backgroundColor: colors.page },
  icon: {
    width: ICON_BOX,
    height: ICON_BOX,
    borderRadius: radius.badge,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  smallIcon: { width: SMALL_ICON_BOX, height: SMALL_ICON_BOX },
  label: { flex: 1 },
});
