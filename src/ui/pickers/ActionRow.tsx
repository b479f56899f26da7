import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

export interface ActionRowProps {
  label: string;
  icon?: IconName;
  hint?: string;
  /** Marks a destructive action in red. */
  danger?: boolean;
  color?: string;
  onPress: () => void;
}

/** One choice of several in a sheet or dialog. */
export function ActionRow({ label, icon, hint, danger, color, onPress }: ActionRowProps) {
  const ink = danger ? hues.danger.strong : (color ?? colors.text);
  return (
    <Touchable
      onPress={onPress}
      aria-label={label}
      style={styles.row}
      pressedStyle={{ backgroundColor: colors.page }}
    >
      {icon && (
        <View style={[styles.badge, { backgroundColor: danger ? hues.danger.tint : colors.page }]}>
          <Icon name={icon} color={ink} />
        </View>
      )}
      <View style={styles.texts}>
        <Text color={ink}>{label}</Text>
        {!!hint && (
          <Text variant="small" color={colors.textMuted} numberOfLines={1}>
            {hint}
          </Text>
        )}
      </View>
      <Icon name="chevron-right" size={12} color={colors.disabled} />
    </Touchable>
  );
}

const BADGE = 36;

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 52,
    paddingHorizontal: space.l,
    paddingVertical: space.xs,
  },
  badge: {
    width: BADGE,
    height: BADGE,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1 },
});
