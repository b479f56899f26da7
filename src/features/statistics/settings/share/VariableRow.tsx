import { StyleSheet, type TextStyle, View } from 'react-native';

import { colors, hues, Icon, space, Text, Touchable } from '@/ui';

interface VariableRowProps {
  variable: string;
  detail: string;
  /** Whether the detail is exactly the text that a tap inserts. */
  isLiteral?: boolean;
  onInsert: (variable: string) => void;
}

export function VariableRow({ variable, detail, isLiteral, onInsert }: VariableRowProps) {
  return (
    <Touchable aria-label={variable} onPress={() => onInsert(variable)} style={styles.row}>
      <View style={styles.texts}>
        <Text strong color={hues.primary.strong}>
          {variable}
        </Text>
        <Text
          variant="small"
          color={colors.textMuted}
          numberOfLines={isLiteral ? 1 : 2}
          style={isLiteral && literal}
        >
          {detail}
        </Text>
      </View>
      <Icon name="plus" color={hues.primary.bright} />
    </Touchable>
  );
}

const literal: TextStyle = { fontFamily: 'monospace' };

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    paddingVertical: space.s,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  texts: { flex: 1 },
});
