import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { BottomSheet, Button, type ChipOption, colors, space, Text } from '@/ui';

interface FilterSheetProps {
  /** Number of matching customers. */
  count: number;
  /** Missing while there is nothing to reset. */
  onReset?: () => void;
  onClose: () => void;
  /** Fraction of the window's height. */
  maxHeight?: number;
  children: ReactNode;
}

/** Returns a chip with a dot, tinted in its colour while it is chosen. */
export const dottedChip = <Value extends string>(
  value: Value,
  label: string,
  color: string,
): ChipOption<Value> => ({
  value,
  label,
  dot: color,
  colors: { bg: `${color}20`, text: color },
});

/** Bottom sheet for the filters of a map. Every choice applies immediately: "确认" only closes the sheet. */
export function FilterSheet({ count, onReset, onClose, maxHeight, children }: FilterSheetProps) {
  return (
    <BottomSheet
      title="筛选条件"
      right={onReset && <Button label="重置" kind="text" small onPress={onReset} />}
      maxHeight={maxHeight}
      onClose={onClose}
      footer={
        <View style={styles.footer}>
          <Text color={colors.textSecondary}>{`共筛选出 ${count} 个客户`}</Text>
          <Button label="确认" grow onPress={onClose} />
        </View>
      }
    >
      {children}
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  footer: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xl,
    paddingHorizontal: space.l,
    paddingVertical: space.m,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
});
