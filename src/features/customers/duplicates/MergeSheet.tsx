import { StyleSheet, View } from 'react-native';

import type { Customer } from '@/records/base/types';
import { Badge, BottomSheet, Button, colors, hues, radius, space, Text } from '@/ui';

import { getCustomerDisplayName, getCustomerPhone, getVisitCount, type MergePair } from './mergeView';

const EFFECTS = [
  '• 保留客户的拜访记录 = 两者之和',
  '• 被合并客户的拜访记录自动转移',
  '• 空白字段自动从被合并客户补充',
  '• 被合并客户将被删除',
];

interface MergeSheetProps {
  pair: MergePair;
  isBusy: boolean;
  onSwap: () => void;
  onConfirm: () => unknown;
  onClose: () => void;
}

export function MergeSheet({ pair, isBusy, onSwap, onConfirm, onClose }: MergeSheetProps) {
  return (
    <BottomSheet
      title="确认合并"
      onClose={onClose}
      maxHeight={0.8}
      locked
      footer={
        <View style={styles.footer}>
          <View style={styles.row}>
            <Button label="取消" kind="outline" grow onPress={onClose} />
            <Button label="确认合并" grow busy={isBusy} onPress={onConfirm} />
          </View>
          <Button
            label="交换保留/合并对象"
            kind="text"
            icon="right-left"
            small
            disabled={isBusy}
            onPress={onSwap}
          />
        </View>
      }
    >
      <Text variant="small" color={colors.textSecondary}>
        将以下客户合并到主客户中，被合并客户的拜访记录将转移到主客户。
      </Text>
      <Party customer={pair.primary} isKept />
      <Party customer={pair.secondary} />
      <View style={[styles.box, styles.effects]}>
        <Text variant="small" strong color={hues.success.strong}>
          合并后效果：
        </Text>
        {EFFECTS.map((effect) => (
          <Text key={effect} variant="small" color={hues.success.strong}>
            {effect}
          </Text>
        ))}
      </View>
    </BottomSheet>
  );
}

function Party({ customer, isKept }: { customer: Customer; isKept?: boolean }) {
  return (
    <View style={[styles.box, isKept ? styles.kept : styles.going]}>
      <View style={styles.row}>
        {isKept ? (
          <Badge label="保留" bg={hues.primary.strong} text={colors.onStrong} />
        ) : (
          <Badge label="合并入" bg={colors.border} />
        )}
        <Text
          variant="emphasis"
          color={isKept ? colors.text : colors.textMuted}
          numberOfLines={2}
          style={styles.name}
        >
          {getCustomerDisplayName(customer)}
        </Text>
      </View>
      <Text variant="small" color={colors.textMuted}>
        {`${getCustomerPhone(customer)} | ${getVisitCount(customer)}次拜访`}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  footer: { gap: space.xs, padding: space.l, paddingBottom: space.s },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  name: { flex: 1 },
  box: { gap: space.xs, padding: space.m, borderRadius: radius.field },
  kept: { borderWidth: 1, borderColor: hues.primary.bright, backgroundColor: hues.primary.tint },
  going: { backgroundColor: hues.neutral.tint },
  effects: { gap: 0, paddingVertical: space.s, backgroundColor: hues.success.tint },
});
