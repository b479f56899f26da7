import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { Dot } from '../basics/badges';
import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, space, type Tone } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { IconButton } from '../controls/Button';

type BannerProps = {
  text: string;
  tone?: Tone;
  /** Null hides the icon, so that a long text may fit on one line. */
  icon?: IconName | null;
  /** Colour of a round mark in place of the icon. */
  dot?: string;
  /** Muted text after the main text. */
  hint?: string;
  action?: { label: string; onPress: () => unknown };
  /** The action leads to another screen: an arrow follows it, and the whole banner can be pressed. */
  opens?: boolean;
  /** A spinner in place of the action. */
  busy?: boolean;
  onClose?: () => void;
};

const icons: Partial<Record<Tone, IconName>> = {
  success: 'circle-check',
  warning: 'triangle-exclamation',
  danger: 'circle-xmark',
  orange: 'triangle-exclamation',
};

/** Message of one or two lines across the full width, shown for as long as it applies. */
export function Banner({
  text,
  tone = 'primary',
  icon = icons[tone] ?? 'circle-info',
  dot,
  hint,
  action,
  opens,
  busy,
  onClose,
}: BannerProps) {
  const hue = hues[tone];
  const look = [styles.banner, { backgroundColor: hue.tint }];
  const message = (
    <>
      {dot ? <Dot color={dot} /> : icon && <Icon name={icon} color={hue.bright} />}
      <Text variant="small" color={hue.strong} style={styles.text}>
        {text}
        {!!hint && <Text variant="small" color={colors.textMuted}>{`  ${hint}`}</Text>}
      </Text>
    </>
  );
  if (action && opens) {
    return (
      <Touchable onPress={action.onPress} style={look}>
        {message}
        <Text variant="small" strong color={hue.strong}>
          {action.label}
        </Text>
        <Icon name="chevron-right" size={14} color={hue.strong} />
      </Touchable>
    );
  }
  return (
    <View style={look}>
      {message}
      {busy && <ActivityIndicator size="small" color={hue.strong} />}
      {action && !busy && (
        <Touchable onPress={action.onPress} style={styles.action}>
          <Text variant="small" strong color={hue.strong}>
            {action.label}
          </Text>
        </Touchable>
      )}
      {onClose && <IconButton icon="xmark" label="关闭提示" color={hue.strong} size={14} onPress={onClose} />}
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.l,
  },
  text: { flex: 1, paddingVertical: space.s },
  action: {
    minHeight: MIN_TOUCH_SIZE,
    minWidth: MIN_TOUCH_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
