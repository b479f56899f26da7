import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { hues, radius, space } from '@/ui/basics/theme';

interface NoticeProps {
  tone: 'warning' | 'danger';
  title?: string;
  children: string;
}

/** A warning to be read before continuing. */
export function Notice({ tone, title, children }: NoticeProps) {
  const { strong, tint } = hues[tone];
  return (
    <View style={[styles.notice, { backgroundColor: tint }]}>
      {!!title && (
        <Text strong color={strong}>
          {title}
        </Text>
      )}
      <Text variant="small" color={strong}>
        {children}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { padding: space.m, gap: space.xs, borderRadius: radius.card },
});
