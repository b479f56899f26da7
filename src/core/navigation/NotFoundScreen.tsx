import { Link } from 'expo-router';
import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { colors, hues, space } from '@/ui/basics/theme';

export function NotFoundScreen() {
  return (
    <View style={styles.page}>
      <Text variant="title">页面不存在</Text>
      <Link href="/" replace style={styles.link}>
        <Text variant="emphasis" color={hues.primary.strong}>
          返回首页
        </Text>
      </Link>
    </View>
  );
}

const styles = StyleSheet.create({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    backgroundColor: colors.page,
  },
  link: { padding: space.m },
});
