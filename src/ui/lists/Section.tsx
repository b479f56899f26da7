import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, radius, space, type Tone } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

type SectionProps = {
  title?: string;
  icon?: IconName;
  iconColor?: string;
  /** Content to the right of the title. */
  right?: ReactNode;
  /** Closed at first; a tap on the title opens it. */
  collapsible?: boolean;
  children?: ReactNode;
};

/** A white card with a title over its rows or fields. */
export function Section({
  title,
  icon,
  iconColor = hues.primary.bright,
  right,
  collapsible,
  children,
}: SectionProps) {
  const [open, setOpen] = useState(!collapsible);
  const heading = (
    <>
      {icon && <Icon name={icon} color={iconColor} aligned />}
      <Text variant="emphasis" numberOfLines={1} style={styles.grow} role="heading">
        {title}
      </Text>
      {collapsible && <Icon name={open ? 'chevron-up' : 'chevron-down'} size={14} color={colors.disabled} />}
    </>
  );
  return (
    <View style={styles.section}>
      {(!!title || right) && (
        <View style={styles.header}>
          {collapsible ? (
            <Touchable
              onPress={() => setOpen(!open)}
              repeat
              aria-expanded={open}
              aria-label={title}
              style={[styles.heading, styles.touch]}
            >
              {heading}
            </Touchable>
          ) : (
            <View style={styles.heading}>{heading}</View>
          )}
          {right}
        </View>
      )}
      {open && children}
    </View>
  );
}

type RowProps = {
  label: string;
  icon?: IconName;
  iconColor?: string;
  /** A row without a value is hidden, unless it has `onPress` or `right`. */
  value?: string | number | null;
  /** Maximum number of lines of the value. */
  lines?: number;
  /** Colour of a value that is a status, such as on or off. */
  tone?: Tone;
  /** Makes the row a menu entry with an arrow. */
  onPress?: () => unknown;
  /** Text below the label of a menu entry. */
  hint?: string;
  disabled?: boolean;
  /** Makes the value a link, for example a phone number or an address. */
  onValuePress?: () => unknown;
  /** Content at the right end: a badge, or buttons 44 wide and high. */
  right?: ReactNode;
};

/** A line of a section: an entry of a menu, or a label with its value. */
export function Row({ onPress, ...props }: RowProps) {
  return onPress ? <MenuRow onPress={onPress} {...props} /> : <ValueRow {...props} />;
}

function MenuRow({
  label,
  icon,
  iconColor = colors.textSecondary,
  value,
  hint,
  disabled,
  onPress,
  right,
}: RowProps) {
  return (
    <Touchable
      onPress={onPress}
      disabled={disabled}
      aria-label={label}
      style={[styles.row, styles.menu]}
      pressedStyle={styles.pressed}
    >
      {icon && (
        <View style={styles.icon}>
          <Icon name={icon} color={iconColor} />
        </View>
      )}
      <View style={[styles.grow, !!hint && styles.hinted]}>
        <Text color={disabled ? colors.textMuted : colors.text}>{label}</Text>
        {!!hint && (
          <Text variant="small" color={colors.textMuted}>
            {hint}
          </Text>
        )}
      </View>
      {value != null && value !== '' && (
        <Text color={colors.textMuted} numberOfLines={1} style={styles.shrink}>
          {value}
        </Text>
      )}
      {right}
      <Icon name="chevron-right" size={14} color={colors.disabled} />
    </Touchable>
  );
}

function ValueRow({
  label,
  icon,
  iconColor = colors.disabled,
  value,
  lines,
  tone,
  onValuePress,
  right,
}: RowProps) {
  if ((value == null || value === '') && !right) return null;
  const ink = onValuePress ? 'primary' : tone;
  const text = (
    <Text selectable={!onValuePress} numberOfLines={lines} color={ink ? hues[ink].strong : colors.text}>
      {value}
    </Text>
  );
  return (
    <View style={[styles.row, styles.wrap]}>
      {icon && (
        <View style={styles.icon}>
          <Icon name={icon} size={14} color={iconColor} />
        </View>
      )}
      <Text variant="small" color={colors.textMuted} style={styles.label}>
        {label}
      </Text>
      {onValuePress ? (
        <Touchable
          onPress={onValuePress}
          aria-label={`${label} ${value}`}
          style={[styles.value, styles.link]}
        >
          {text}
        </Touchable>
      ) : (
        <View style={styles.value}>{text}</View>
      )}
      {right}
    </View>
  );
}

const MENU_HEIGHT = 52;
const LABEL_WIDTH = 80;
/** Minimum width of the value. On narrow phones, several buttons wrap onto the next line. */
const VALUE_WIDTH = 140;

const styles = StyleSheet.create({
  section: {
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.card,
  },
  header: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  heading: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: 40 },
  touch: { minHeight: MIN_TOUCH_SIZE },
  grow: { flex: 1 },
  shrink: { flexShrink: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: 40, paddingVertical: space.xs },
  menu: { minHeight: MENU_HEIGHT, gap: space.m },
  hinted: { gap: 2, paddingVertical: space.xs },
  pressed: { backgroundColor: colors.pressed },
  icon: { width: 20, alignItems: 'center' },
  wrap: { flexWrap: 'wrap' },
  label: { width: LABEL_WIDTH },
  value: { flexGrow: 1, flexShrink: 1, flexBasis: VALUE_WIDTH },
  link: { minHeight: MIN_TOUCH_SIZE, justifyContent: 'center' },
});
