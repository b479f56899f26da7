import { StyleSheet, View } from 'react-native';

import { colors, Icon, space, Text } from '@/ui';

/** Explains why a record offers fewer actions than others. */
export function LockNote({ text }: { text: string }) {
  return (
    <View style={styles.note}>
      <Icon name="lock" size={12} color={colors.textMuted} />
      <Text variant="small" color={colors.textMuted}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  note: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.s },
});
