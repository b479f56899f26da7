import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { colors, Icon, type IconName, space, Text } from '@/ui';

interface InfoRowProps {
  title: string;
  hint: string;
  icon?: IconName;
  iconColor?: string;
  right?: ReactNode;
}

/** A line that shows a state and can't be pressed. */
export function InfoRow({ title, hint, icon, iconColor, right }: InfoRowProps) {
  return (
    <View style={styles.row}>
      {icon && <Icon name={icon} color={iconColor} aligned />}
      <View style={styles.texts}>
        <Text>{title}</Text>
        <Text variant="small" color={colors.textMuted}>
          {hint}
        </Text>
      </View>
      {right}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m, paddingVertical: space.s },
  texts: { flex: 1, gap: 2 },
});
