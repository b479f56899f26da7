import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from './Icon';
import { Text } from './Text';
import { colors, fixed, hues, radius, space } from './theme';

export type BadgeProps = { label: string; bg?: string; text?: string; icon?: IconName };

/** Status or category on a single line; it never shrinks. */
export function Badge({ label, bg = hues.neutral.tint, text = hues.neutral.strong, icon }: BadgeProps) {
  return (
    <View style={[styles.badge, { backgroundColor: bg }]}>
      {icon && <Icon name={icon} size={11} color={text} />}
      <Text variant="badge" color={text} numberOfLines={1}>
        {label}
      </Text>
    </View>
  );
}

/** Upload status of a record that was saved on the phone: pending or refused by the backend. */
export function SyncBadge({ isWaiting, isRefused }: { isWaiting?: boolean; isRefused?: boolean }) {
  if (isRefused) return <Badge label="未能上传" bg={hues.danger.tint} text={hues.danger.strong} />;
  return isWaiting ? <Badge label="待上传" bg={hues.warning.tint} text={hues.warning.strong} /> : null;
}

const MOST_SHOWN = 99;

/** Number of pending items; draws nothing for 0. */
export function CountBadge({ count, bg = fixed.tabCount.bg }: { count: number; bg?: string }) {
  if (count <= 0) return null;
  return (
    <View style={[styles.count, { backgroundColor: bg }]}>
      <Text variant="count" color={fixed.tabCount.text}>
        {count > MOST_SHOWN ? `${MOST_SHOWN}+` : count}
      </Text>
    </View>
  );
}

type AvatarProps = { name?: string | null; size?: number; bg?: string; text?: string };

/** The first character of a name in a circle. */
export function Avatar({ name, size = 40, bg = hues.primary.tint, text = hues.primary.strong }: AvatarProps) {
  const [initial = '?'] = (name ?? '').trim();
  return (
    <View
      style={[styles.avatar, { width: size, height: size, borderRadius: size / 2, backgroundColor: bg }]}
      aria-hidden
    >
      <Text
        variant="emphasis"
        color={text}
        maxFontSizeMultiplier={1}
        style={{ fontSize: size * 0.42, lineHeight: size * 0.6 }}
      >
        {initial.toUpperCase()}
      </Text>
    </View>
  );
}

/** Small coloured dot, shown before a text. */
export function Dot({ color = colors.disabled, size = 8 }: { color?: string; size?: number }) {
  return <View style={{ width: size, height: size, borderRadius: size / 2, backgroundColor: color }} />;
}

const styles = StyleSheet.create({
  badge: {
    flexDirection: 'row',
    flexShrink: 0,
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: space.xs,
    paddingHorizontal: space.s,
    paddingVertical: 2,
    borderRadius: radius.badge,
  },
  count: {
    flexShrink: 0,
    minWidth: 18,
    height: 18,
    paddingHorizontal: 5,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
  },
  avatar: { flexShrink: 0, alignItems: 'center', justifyContent: 'center' },
});
