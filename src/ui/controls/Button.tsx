import { useState } from 'react';
import { ActivityIndicator, StyleSheet, type ViewStyle } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import {
  colors,
  type Hue,
  hues,
  iconSize,
  MIN_TOUCH_SIZE,
  radius,
  shadow,
  space,
  type Tone,
} from '../basics/theme';
import { Touchable } from '../basics/Touchable';

export type ButtonKind = 'filled' | 'outline' | 'soft' | 'text';

export type ButtonProps = {
  label: string;
  /** May return a promise: the button shows a spinner until it settles. */
  onPress?: () => unknown;
  /** Use *filled* only once per screen. */
  kind?: ButtonKind;
  /** Use *primary* for adding, editing, copying and similar actions, and never grey for a link. */
  tone?: Tone;
  icon?: IconName;
  busy?: boolean;
  disabled?: boolean;
  /** Reduces the height, for cards and rows. */
  small?: boolean;
  /** Takes an equal share of its row. */
  grow?: boolean;
  /** A search, filter or page turn: every press counts, also while the last one still works. */
  repeat?: boolean;
};

const SMALL_HEIGHT = 36;
const smallHitSlop = (MIN_TOUCH_SIZE - SMALL_HEIGHT) / 2;

export function Button({
  label,
  onPress,
  kind = 'filled',
  tone = 'primary',
  icon,
  busy,
  disabled,
  small,
  grow,
  repeat,
}: ButtonProps) {
  const [working, setWorking] = useState(false);
  const waits = busy || working;
  const { background, text } = look(kind, hues[tone], disabled);
  // The label keeps the button's size beneath the spinner.
  const ink = waits ? 'transparent' : text;
  return (
    <Touchable
      onPress={onPress}
      onBusy={setWorking}
      repeat={repeat}
      disabled={disabled || waits}
      aria-busy={waits}
      aria-label={label}
      hitSlop={small ? smallHitSlop : undefined}
      style={[
        styles.button,
        small && styles.small,
        kind === 'text' && styles.text,
        grow && styles.grow,
        background,
      ]}
    >
      {icon && <Icon name={icon} size={small ? iconSize.row - 2 : iconSize.row} color={ink} />}
      <Text
        variant={small ? 'body' : 'emphasis'}
        strong
        color={ink}
        align="center"
        textBreakStrategy="balanced"
        style={styles.label}
      >
        {label}
      </Text>
      {waits && <ActivityIndicator color={text} style={StyleSheet.absoluteFill} />}
    </Touchable>
  );
}

function look(kind: ButtonKind, hue: Hue, disabled?: boolean): { background: ViewStyle; text: string } {
  const strong = disabled ? colors.disabled : hue.strong;
  switch (kind) {
    case 'filled':
      return { background: { backgroundColor: strong }, text: colors.onStrong };
    case 'outline':
      return {
        background: {
          backgroundColor: colors.surface,
          borderWidth: 1,
          borderColor: disabled ? colors.border : hue.strong,
        },
        text: strong,
      };
    case 'soft':
      return { background: { backgroundColor: disabled ? hues.neutral.tint : hue.tint }, text: strong };
    case 'text':
      return { background: {}, text: strong };
  }
}

type IconButtonProps = {
  icon: IconName;
  /** Label for screen readers; not visible. */
  label: string;
  onPress?: () => unknown;
  /** *plain*: the icon alone; *soft*: on the tone's tint; *floating*: white with a shadow, over maps and pictures. */
  kind?: 'plain' | 'soft' | 'floating';
  tone?: Tone;
  color?: string;
  size?: number;
  busy?: boolean;
  disabled?: boolean;
};

export function IconButton({
  icon,
  label,
  onPress,
  kind = 'plain',
  tone = 'neutral',
  color,
  size = iconSize.button,
  busy,
  disabled,
}: IconButtonProps) {
  const [working, setWorking] = useState(false);
  const waits = busy || working;
  const iconColor = disabled ? colors.disabled : (color ?? hues[tone].strong);
  return (
    <Touchable
      onPress={onPress}
      onBusy={setWorking}
      disabled={disabled || waits}
      aria-busy={waits}
      aria-label={label}
      style={[
        styles.round,
        kind === 'soft' && { backgroundColor: hues[tone].tint },
        kind === 'floating' && styles.floating,
      ]}
    >
      {waits ? (
        <ActivityIndicator size="small" color={iconColor} />
      ) : (
        <Icon name={icon} size={size} color={iconColor} />
      )}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    gap: space.s,
    minHeight: 48,
    paddingHorizontal: space.l,
    borderRadius: radius.field,
    alignItems: 'center',
    justifyContent: 'center',
  },
  small: { minHeight: SMALL_HEIGHT, paddingHorizontal: space.m },
  text: { paddingHorizontal: space.s },
  grow: { flex: 1 },
  label: { flexShrink: 1 },
  round: {
    width: MIN_TOUCH_SIZE,
    height: MIN_TOUCH_SIZE,
    borderRadius: MIN_TOUCH_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  floating: { backgroundColor: colors.surface, ...shadow.float },
});
