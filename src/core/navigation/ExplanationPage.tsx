import { StyleSheet, View } from 'react-native';

import { colors, Icon, IconButton, type IconName, iconSize, Screen, space, Text } from '@/ui';

import { useNetBack } from './safeRouter';

interface ExplanationPageProps {
  icon: IconName;
  title: string;
  text: string;
  hint?: string;
}

/** Explains why a feature isn't available, in place of its screen. */
export function ExplanationPage({ icon, title, text, hint }: ExplanationPageProps) {
  const back = useNetBack('/');
  return (
    <Screen>
      <View style={styles.back}>
        <IconButton icon="chevron-left" label="返回" color={colors.text} onPress={back} />
      </View>
      <View style={styles.middle}>
        <Icon name={icon} size={iconSize.empty} color={colors.disabled} />
        <Text variant="heading" role="heading">
          {title}
        </Text>
        <Text color={colors.textSecondary} align="center">
          {text}
        </Text>
        {!!hint && (
          <Text variant="small" color={colors.textMuted} align="center">
            {hint}
          </Text>
        )}
      </View>
    </Screen>
  );
}

const styles = StyleSheet.create({
  back: { padding: space.xs },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.m, padding: space.xxl },
});
