import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors } from '../basics/theme';

export type FactProps = {
  icon: IconName;
  text: string;
  lines?: number;
  small?: boolean;
  color?: string;
  iconColor?: string;
};

/** One line of a card, behind its icon. */
export function Fact({
  icon,
  text,
  lines = 1,
  small,
  color = colors.textSecondary,
  iconColor = colors.disabled,
}: FactProps) {
  return (
    <View style={styles.fact}>
      <Icon name={icon} size={12} color={iconColor} aligned />
      <Text variant={small ? 'small' : 'body'} color={color} numberOfLines={lines} style={styles.shrink}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  fact: { flexDirection: 'row', alignItems: 'center', gap: 6, flexShrink: 1 },
  shrink: { flexShrink: 1 },
});
