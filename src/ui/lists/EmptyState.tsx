import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, iconSize, space } from '../basics/theme';
import { Button, type ButtonProps } from '../controls/Button';

type EmptyStateProps = {
  icon?: IconName;
  /** Grey unless given. */
  iconColor?: string;
  /** Use different texts for "nothing yet" and "no matches". */
  title: string;
  hint?: string;
  action?: ButtonProps;
  /** Second button beside `action`. */
  otherAction?: ButtonProps;
};

/** Shown instead of an empty list. */
export function EmptyState({
  icon = 'inbox',
  iconColor = colors.disabled,
  title,
  hint,
  action,
  otherAction,
}: EmptyStateProps) {
  return (
    <View style={styles.place}>
      <Icon name={icon} size={iconSize.empty} color={iconColor} />
      <Text variant="emphasis" color={colors.textSecondary} align="center">
        {title}
      </Text>
      {!!hint && (
        <Text color={colors.textMuted} align="center">
          {hint}
        </Text>
      )}
      {action && (
        <View style={styles.action}>
          <Button kind="outline" {...action} />
          {otherAction && <Button kind="outline" {...otherAction} />}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { alignItems: 'center', gap: space.s, paddingHorizontal: space.s, paddingVertical: 64 },
  action: { flexDirection: 'row', gap: space.m, marginTop: space.s },
});
